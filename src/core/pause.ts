/**
 * Resolves after the given time, or when the signal is aborted. This function has its own file, so that tests can
 * replace it by a function that does not wait.
 */
export function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, milliseconds);
    signal?.addEventListener('abort', () => resolve(), { once: true });
  });
}
