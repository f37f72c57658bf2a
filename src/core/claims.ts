/**
 * One value that was changed here, while somebody else may have changed it on the server. It is judged by the values that
 * the server may have had when its user changed it.
 */
export interface Claim {
  readonly own: string;
  /**
   * The value before the change, then those that were sent without an answer. None when an earlier version of the app
   * has not kept them: then the user's value simply holds.
   */
  readonly known: readonly string[];
  readonly present: string;
}

/** `isContested`: two have changed it, and its user must know which of them has given way. */
interface Verdict {
  readonly isOwn: boolean;
  readonly isContested: boolean;
}

/** `hasArrived`: something else in the case shows that the server has taken what was sent last. */
export function judge({ own, known, present }: Claim, hasArrived: boolean): Verdict {
  if (own === present) return { isOwn: true, isContested: false };
  if (known.length > 0 && known.every((value) => value === own)) return { isOwn: false, isContested: false };
  const isForeign = known.length > 0 && !known.includes(present);
  const isSent = known.length > 1 && known.at(-1) === own;
  // What the server had taken is no longer unsent, and the later value stays.
  if (isSent && (hasArrived || isForeign)) return { isOwn: false, isContested: true };
  return { isOwn: true, isContested: isForeign };
}

/** Only the last sending can have brought the server from another value to this one. */
export const showsArrival = ({ known, present }: Claim): boolean =>
  known.length > 1 && known.indexOf(present) === known.length - 1;
