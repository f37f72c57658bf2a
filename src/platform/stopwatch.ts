/**
 * Measures how long something takes, even if the device's clock is changed in the meantime. `performance.now()` may
 * stop while the device sleeps. The app is then hidden, so this time is measured with the device's clock.
 */
import { missedTime, readLead } from './deviceClock.ts';

export interface Stopwatch {
  /** Returns the milliseconds since the start, or Infinity if the clock was turned back while the app was hidden. */
  read(): number;
  stop(): void;
}

export function startStopwatch(): Stopwatch {
  const start = performance.now();
  const listening = new AbortController();
  let asleep = 0;
  let leadWhenHidden: number | undefined;
  const unnoticed = () => (leadWhenHidden === undefined ? 0 : missedTime(leadWhenHidden));
  document.addEventListener(
    'visibilitychange',
    () => {
      asleep += unnoticed();
      leadWhenHidden = document.visibilityState === 'hidden' ? readLead() : undefined;
    },
    { signal: listening.signal },
  );
  return {
    read: () => performance.now() - start + asleep + unnoticed(),
    stop: () => listening.abort(),
  };
}
