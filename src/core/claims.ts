/**
 * A value that the user has changed on this device (`own`), while somebody else may have changed it on the server
 * (`present`).
 */
export interface Claim {
  readonly own: string;
  /**
   * The values that the server may have had before: the one before the user's change, then each one that was sent
   * without getting an answer. Empty if an earlier version of the app did not store them; then the user's value is
   * taken.
   */
  readonly known: readonly string[];
  readonly present: string;
}

/**
 * `isOwn`: the user's value is taken, not the server's. `isContested`: both were changed, so the user must be told
 * which value was dropped.
 */
interface Verdict {
  readonly isOwn: boolean;
  readonly isContested: boolean;
}

/** Decides which value is taken. `hasArrived`: another value of the case proves that the last sending has arrived. */
export function judge({ own, known, present }: Claim, hasArrived: boolean): Verdict {
  if (own === present) return { isOwn: true, isContested: false };
  if (known.length > 0 && known.every((value) => value === own)) return { isOwn: false, isContested: false };
  const isForeign = known.length > 0 && !known.includes(present);
  const isSent = known.length > 1 && known.at(-1) === own;
  // The server had already stored the user's value, and somebody has changed it since. The later value is kept.
  if (isSent && (hasArrived || isForeign)) return { isOwn: false, isContested: true };
  return { isOwn: true, isContested: isForeign };
}

/**
 * True if the last sending must have arrived: the server has the value that was sent last, and no earlier value was the
 * same.
 */
export const showsArrival = ({ known, present }: Claim): boolean =>
  known.length > 1 && known.indexOf(present) === known.length - 1;
