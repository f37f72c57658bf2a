/** A field that the user has changed on this device. Somebody else may have changed the same field on the server. */
export interface Claim {
  /** The value that the user has entered. */
  readonly own: string;
  /**
   * The values that the server may have had before, the oldest first: the value before the user's change, then each
   * value that was sent without an answer. If an earlier version of the app did not store these values, the list is
   * empty, and the user's value is used.
   */
  readonly known: readonly string[];
  /** The value that the server has now. */
  readonly present: string;
}

interface Verdict {
  /** True if the user's value is used, and not the server's value. */
  readonly isOwn: boolean;
  /** True if somebody else has changed the field too. The user is then told which value was dropped. */
  readonly isContested: boolean;
}

/**
 * Decides whether the user's value or the server's value is used. `hasArrived` is true if another field proves that the
 * server has received the last upload, although the answer was lost.
 */
export function judge({ own, known, present }: Claim, hasArrived: boolean): Verdict {
  if (own === present) return { isOwn: true, isContested: false };
  if (known.length > 0 && known.every((value) => value === own)) return { isOwn: false, isContested: false };
  const isForeign = known.length > 0 && !known.includes(present);
  const isSent = known.length > 1 && known.at(-1) === own;
  // Somebody has changed the field after the server had received the user's value. The newer value is used.
  if (isSent && (hasArrived || isForeign)) return { isOwn: false, isContested: true };
  return { isOwn: true, isContested: isForeign };
}

/**
 * True if this field proves that the server has received the last upload: the server has the value of this upload, and
 * did not have the same value before.
 */
export const showsArrival = ({ known, present }: Claim): boolean =>
  known.length > 1 && known.indexOf(present) === known.length - 1;
