/**
 * Measures how long something takes, whatever is done to the device's clock meanwhile. The browser's own measure may
 * stand still while the device sleeps. Pages are hidden then, so for the time in the background the clock counts.
 */
export interface Stopwatch {
  /** Milliseconds since the start. */
  read(): number;
  stop(): void;
}

/** How far the clock is ahead of the browser's measure. */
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
