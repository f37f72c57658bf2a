/** SQLite's own result codes, and what can go wrong before SQLite is reached. */
export type DatabaseErrorCode =
  | number
  /** No customer has signed in yet. */
  | 'notOpen'
  | 'openElsewhere'
  /** The browser gives no files, or the worker has stopped. */
  | 'unavailable'
  /** A fault of the program. */
  | 'unknown';

export const RESULT_CODE = { IO_ERROR: 10, FULL: 13, CONSTRAINT: 19 } as const;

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
