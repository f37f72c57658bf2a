/**
 * Measures the time limits after which a user must sign in again. Nobody can extend these limits by turning back the
 * device's clock: the real time is then unknown, so every limit counts as reached.
 */
import { localEntries } from './localStorage.ts';

/** Milliseconds by which the clock may be set back without any effect. Networks sometimes correct a phone's clock. */
const largestCorrection = 5 * 60_000;

/**
 * Returns how far the device's clock is ahead of `performance.now()`, which users cannot change. This lead grows while
 * the device sleeps, because `performance.now()` may stop then.
 */
export const readLead = (): number => Date.now() - performance.now();

/**
 * Returns the milliseconds that `performance.now()` has missed, mostly because the device was asleep, since `readLead`
 * returned the given lead. Returns Infinity if the clock was turned back since then.
 */
export function missedTime(lead: number): number {
  const missed = readLead() - lead;
  return missed < -largestCorrection ? Number.POSITIVE_INFINITY : Math.max(0, missed);
}

/** The name of the entry for the latest time that the app has seen, in epoch milliseconds. */
const latestTimeKey = 'latestTime';

/**
 * How far the device's clock was ahead of `performance.now()` at the latest time that the app has seen. This value is
 * calculated at each start, because `performance.now()` then begins at 0 again.
 */
let latestLead = Number(localEntries.getItem(latestTimeKey)) - performance.now();

/**
 * Returns the present time in epoch milliseconds, and stores the latest time. Returns Infinity if the clock is clearly
 * before the latest time, even if the clock was turned back while the app was closed.
 */
export function presentTime(): number {
  const missed = missedTime(latestLead);
  const isTurnedBack = missed === Number.POSITIVE_INFINITY;
  if (!isTurnedBack) latestLead += missed;
  const latestTime = latestLead + performance.now();
  localEntries.setItem(latestTimeKey, String(Math.round(latestTime)));
  return isTurnedBack ? missed : latestTime;
}

/** Stores the latest time now, and each time the app is hidden or shown, because a phone may stop a hidden app. */
export function watchClock(): void {
  presentTime();
  document.addEventListener('visibilitychange', presentTime);
}

/**
 * Forgets the latest time that the app has seen, and starts again with the present time. Call this only after the user
 * has signed in. Without this function, a clock that was once a year ahead would count as turned back for a year.
 */
export function acceptClock(): void {
  latestLead = readLead();
  presentTime();
}
