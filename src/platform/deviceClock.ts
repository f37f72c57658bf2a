/**
 * Measures the time limits after which a user must sign in again, so that nobody extends them by turning back the
 * device's clock. After the clock was turned back, the real time is unknown, and every such limit counts as reached.
 */
import { localEntries } from './localStorage.ts';

/** Milliseconds by which the clock may be set back without any effect, because a network corrects the clock now and then. */
const largestCorrection = 5 * 60_000;

/**
 * Returns how far the device's clock is ahead of `performance.now()`, which no user can change. This lead grows while
 * the device sleeps, because `performance.now()` may stop then.
 */
export const readLead = (): number => Date.now() - performance.now();

/**
 * Returns the milliseconds that `performance.now()` has missed since the given lead was read. Returns Infinity if the
 * clock was turned back since then.
 */
export function missedTime(lead: number): number {
  const missed = readLead() - lead;
  return missed < -largestCorrection ? Number.POSITIVE_INFINITY : Math.max(0, missed);
}

/** The entry with the latest time that the app has seen, in epoch milliseconds. */
const latestTimeKey = 'latestTime';

/** The lead that belongs to the latest time. Each start of the app computes a new lead from the stored time. */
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

/** Stores the latest time now, and whenever the user leaves the app or returns. A phone may end a hidden app. */
export function watchClock(): void {
  presentTime();
  document.addEventListener('visibilitychange', presentTime);
}

/**
 * Replaces the latest time by the time that the clock shows. Call this only after a user has proved who they are. Without
 * this function, a clock that was once a year ahead would end every sign-on for a year.
 */
export function acceptClock(): void {
  latestLead = readLead();
  presentTime();
}
