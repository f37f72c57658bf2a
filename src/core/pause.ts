/**
 * Waits for the given time, or until the signal is aborted. In a separate file, so that tests can replace it and need
 * not wait.
 */
export function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, milliseconds);
    signal?.addEventListener('abort', () => resolve(), { once: true });
  });
}
