/** The time at which the present page or dialog came to the front, on the clock of `event.timeStamp`. */
export const inFront = { since: Number.NEGATIVE_INFINITY };

export function markInFront(): void {
  inFront.since = performance.now();
}
