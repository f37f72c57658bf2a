/**
 * Measures the time limits after which a user must sign in again. Users cannot extend these limits by turning back the
 * device's clock: the real time is then unknown, so every limit counts as reached.
 */
import { log } from '../core/log.ts';
import { localEntries } from './localStorage.ts';

/** Milliseconds by which the clock may be set back without any effect. Networks sometimes correct a phone's clock. */
const largestCorrection = 5 * 60_000;

/**
 * Returns how far the device's clock is ahead of `performance.now()`, which users cannot change. This lead grows while
 * the device sleeps, because `performance.now()` may stop then.
 */
export const readLead = (): number => Date.now() - performance.now();

/**
 * Returns how many milliseconds are missing in `performance.now()` since `readLead` returned `lead`. Usually, the
 * device was asleep for this time. Returns Infinity if the clock was turned back in the meantime.
 */
export function missedTime(lead: number): number {
  const missed = readLead() - lead;
  return missed < -largestCorrection ? Number.POSITIVE_INFINITY : Math.max(0, missed);
}

/**
 * The name of the entry for the highest time that the device's clock has shown so far, in epoch milliseconds. If the
 * clock now shows a lower time, the clock was turned back.
 */
const latestTimeKey = 'latestTime';

/**
 * The highest time that the clock has shown so far, minus `performance.now()`. This difference is calculated again at
 * each start of the app, because `performance.now()` then begins at 0.
 */
let latestLead = Number(localEntries.getItem(latestTimeKey)) - performance.now();

/**
 * Returns the present time in epoch milliseconds, and stores the highest time that the clock has shown so far. Returns
 * Infinity if the clock is now clearly behind that highest time, because the clock was then turned back. This also
 * works if the clock was turned back while the app was closed.
 */
export function presentTime(): number {
  const missed = missedTime(latestLead);
  const isTurnedBack = missed === Number.POSITIVE_INFINITY;
  if (!isTurnedBack) latestLead += missed;
  const latestTime = latestLead + performance.now();
  try {
    localEntries.setItem(latestTimeKey, String(Math.round(latestTime)));
  } catch (error) {
    // The storage is full. The user must be able to start the app and to sign in nevertheless.
    log(error);
  }
  return isTurnedBack ? missed : latestTime;
}

/**
 * Stores the highest time that the clock has shown so far. Stores it again whenever the app is hidden or shown, because
 * a phone may stop a hidden app.
 */
export function watchClock(): void {
  presentTime();
  document.addEventListener('visibilitychange', presentTime);
}

/**
 * Replaces the stored highest time with the present time of the device's clock. Call this only after the user has
 * signed in. Without this function, a clock that was set to next year by mistake, and then corrected, would count as
 * turned back until next year.
 */
export function acceptClock(): void {
  latestLead = readLead();
  presentTime();
}
