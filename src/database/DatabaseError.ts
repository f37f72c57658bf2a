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

export const RESULT_CODE = { IO_ERROR: 10, FULL: 13 } as const;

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
