/**
 * Keeps still the line that says why nothing is taken. A shaking hand hides a barcode for a moment, and most reasons are
 * gone before anybody could read of them. Times are in milliseconds.
 */
const shownAfter = 700;
const goneAfter = 1000;

interface Hint {
  /** The reasons that hold now. Gives the one to be shown, or an empty text. */
  see(reasons: readonly string[], now: number): string;
  /** Something was taken: what held until then is no reason any more. */
  clear(): void;
}

export function createHint(): Hint {
  const none = { reason: '', first: 0, last: Number.NEGATIVE_INFINITY };
  let held = none;
  return {
    see(reasons, now) {
      if (reasons.includes(held.reason)) held = { ...held, last: now };
      else if (now - held.last > goneAfter) held = { reason: reasons[0] ?? '', first: now, last: now };
      return held.last - held.first >= shownAfter ? held.reason : '';
    },
    clear() {
      held = none;
    },
  };
}
