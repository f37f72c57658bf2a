/** Lets time pass. In a file of its own, so that tests can do without the waiting. */
export function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
