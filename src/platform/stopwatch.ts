/**
 * Measures how long something takes, even if the device's clock is changed meanwhile. `performance.now()` may stop
 * while the device sleeps. Pages are hidden then, so the time in the background is measured with the device's clock.
 */
export interface Stopwatch {
  /** Milliseconds since the start. */
  read(): number;
  stop(): void;
}

/** How far the device's clock is ahead of `performance.now()`. The difference grows while the device sleeps. */
const lead = () => Date.now() - performance.now();

export function startStopwatch(): Stopwatch {
  const start = performance.now();
  const listening = new AbortController();
  let asleep = 0;
  let leadWhenHidden: number | undefined;
  const unnoticed = () => (leadWhenHidden === undefined ? 0 : Math.max(0, lead() - leadWhenHidden));
  document.addEventListener(
    'visibilitychange',
    () => {
      asleep += unnoticed();
      leadWhenHidden = document.visibilityState === 'hidden' ? lead() : undefined;
    },
    { signal: listening.signal },
  );
  return {
    read: () => performance.now() - start + asleep + unnoticed(),
    stop: () => listening.abort(),
  };
}
