/** SQLite's result codes, and codes for errors that occur before a statement reaches SQLite. */
type DatabaseErrorCode =
  | number
  /** The database is not open, for example because no customer was selected yet. */
  | 'notOpen'
  | 'openElsewhere'
  /** The database files cannot be opened, or the worker has stopped. */
  | 'unavailable'
  /** The browser does not store files, for example in a private window. */
  | 'private'
  /** Any other error, usually a fault in the program. */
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

/** The error with which a failed statement or transaction rejects. A failed transaction is rolled back completely. */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';

  constructor(
    message: string,
    readonly code: DatabaseErrorCode,
    /** The index of the step of `executeTransaction` that failed, counted from 0. */
    readonly step?: number,
  ) {
    super(message);
  }
}

/**
 * True if the error is of this kind. The kind is the low byte of a SQLite code. For example, 266 is an IO_ERROR (10)
 * that occurred while reading.
 */
export function isOfKind(code: DatabaseErrorCode, kind: keyof typeof RESULT_CODE): boolean {
  return typeof code === 'number' && (code & 0xff) === RESULT_CODE[kind];
}

/** True if the values break a constraint of a table. Other devices would refuse these values too. */
export function isRefusal(error: unknown): boolean {
  return error instanceof DatabaseError && isOfKind(error.code, 'CONSTRAINT');
}

/** True if the file is damaged, so that no version of the app can read it. */
export function isDamaged(error: unknown): boolean {
  if (!(error instanceof DatabaseError)) return false;
  return isOfKind(error.code, 'CORRUPT') || isOfKind(error.code, 'NOT_A_DATABASE');
}

/**
 * True if new tables would repair the database. False if, for example, the device is full, because creating new tables
 * would then fail too.
 */
export function isCuredByNewTables(error: unknown): boolean {
  if (!(error instanceof DatabaseError)) return false;
  return (
    isDamaged(error) || isRefusal(error) || isOfKind(error.code, 'ERROR') || isOfKind(error.code, 'MISMATCH')
  );
}
