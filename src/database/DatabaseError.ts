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

/** The tables refuse the values, on this device and on any other. Codes carry the kind of error in their low byte. */
export function isRefusal(error: unknown): boolean {
  const code = error instanceof DatabaseError ? error.code : undefined;
  return typeof code === 'number' && (code & 0xff) === RESULT_CODE.CONSTRAINT;
}
