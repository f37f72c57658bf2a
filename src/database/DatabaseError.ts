/** SQLite's own result codes, and what can go wrong before SQLite is reached. */
type DatabaseErrorCode =
  | number
  /** No customer has signed in yet. */
  | 'notOpen'
  | 'openElsewhere'
  /** The files cannot be reached, or the worker has stopped. */
  | 'unavailable'
  /** The browser keeps no files, as in a private window. */
  | 'private'
  /** A fault of the program. */
  | 'unknown';

export const RESULT_CODE = {
  ERROR: 1,
  IO_ERROR: 10,
  CORRUPT: 11,
  FULL: 13,
  CONSTRAINT: 19,
  MISMATCH: 20,
  NOT_A_DATABASE: 26,
} as const;

/** A statement or a whole transaction that failed. Nothing of its transaction is stored. */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';

  constructor(
    message: string,
    readonly code: DatabaseErrorCode,
    /** Which step of `executeTransaction` failed, counted from 0. */
    readonly step?: number,
  ) {
    super(message);
  }
}

/** SQLite's codes say more than the kind of error, which is their low byte. */
export function isOfKind(code: DatabaseErrorCode, kind: keyof typeof RESULT_CODE): boolean {
  return typeof code === 'number' && (code & 0xff) === RESULT_CODE[kind];
}

/** The tables refuse the values, on this device and on any other. */
export function isRefusal(error: unknown): boolean {
  return error instanceof DatabaseError && isOfKind(error.code, 'CONSTRAINT');
}

/** Nobody can read the file, with whatever version of the app. */
export function isDamaged(error: unknown): boolean {
  if (!(error instanceof DatabaseError)) return false;
  return isOfKind(error.code, 'CORRUPT') || isOfKind(error.code, 'NOT_A_DATABASE');
}

/**
 * The database itself is at fault, so new tables would take what these refuse. A device without room, or one that
 * gives no files, would refuse the new ones just the same.
 */
export function isCuredByNewTables(error: unknown): boolean {
  if (!(error instanceof DatabaseError)) return false;
  return (
    isDamaged(error) || isRefusal(error) || isOfKind(error.code, 'ERROR') || isOfKind(error.code, 'MISMATCH')
  );
}
