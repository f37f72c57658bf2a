/**
 * Runs statements on the two local databases. Each call is one transaction. The calls to one database run in the order
 * in which they were made, even if the callers do not wait for the results.
 */
import { log } from '../core/log.ts';
import { type BulkStatement, type CustomParam, runBulk } from './bulk.ts';
import { callEngine, engineNumber, renewEngine } from './connection.ts';
import { DatabaseError, isOfKind } from './DatabaseError.ts';
import { asDatabaseError, type DatabaseName, type SqlValue } from './engine.ts';
import { warnOfLostStorage } from './lostStorage.ts';

export type { BulkStatement, CustomParam, DatabaseName, SqlValue };

export type Row = Record<string, string | number | null>;

interface Result<R> {
  readonly rows: R[];
  readonly rowsAffected: number;
  /** The row number (`rowid`) of the last inserted row. */
  readonly insertId: number;
}

export interface Statement {
  readonly sql: string;
  readonly values?: readonly SqlValue[];
  /** The message of the error that a transaction throws if this statement changes no row. */
  readonly missing?: string;
}

const queues: Record<DatabaseName, Promise<unknown>> = {
  default: Promise.resolve(),
  customer: Promise.resolve(),
};

export const isFileFailure = (error: unknown) => isOfKind(asDatabaseError(error).code, 'IO_ERROR');

const probes = ['PRAGMA shrink_memory', 'SELECT count(*) FROM sqlite_schema'];

/**
 * True if the database files cannot be read any more. On a full device, reading still works. The engine must not be
 * replaced then, because a new engine might not start.
 */
async function areFilesLost(): Promise<boolean> {
  for (const database of ['default', 'customer'] as const) {
    try {
      for (const sql of probes) await callEngine('run', database, sql, []);
    } catch (error) {
      if (isFileFailure(error)) return true;
    }
  }
  return false;
}

/** Returns true if the engine had lost its files, and a new engine has been started. */
async function isEngineRenewed(error: unknown, engine: number): Promise<boolean> {
  if (!isFileFailure(error)) return false;
  if (engine === engineNumber() && !(await areFilesLost())) return false;
  await renewEngine(engine);
  return true;
}

/**
 * Runs the work. A phone may close the files of an app in the background. In this case, opens the files again and
 * repeats the work.
 */
async function withFiles<T>(work: () => Promise<T>): Promise<T> {
  const engine = engineNumber();
  try {
    return await work();
  } catch (error) {
    if (await isEngineRenewed(error, engine)) return work();
    throw error;
  }
}

/**
 * Runs the work after all earlier calls to the database have ended. Later calls wait until the work has ended. If the
 * engine loses its files in the meantime, the work is run again from the start.
 */
export function inTurn<T>(database: DatabaseName, work: () => Promise<T>): Promise<T> {
  const turn = queues[database]
    .then(() => withFiles(work))
    .catch((error: unknown) => {
      const failure = asDatabaseError(error);
      onErrorHandler(failure);
      throw failure;
    });
  queues[database] = turn.catch(() => undefined);
  return turn;
}

/**
 * Logs the error, and warns the user if the device cannot store data any more. `inTurn` calls this function if its
 * callback rejects. A callback that catches an error itself must also call this function.
 */
export function onErrorHandler(error: DatabaseError): void {
  log(`DbError: ${error.message} (Code: ${error.code})`);
  warnOfLostStorage(error);
}

async function runStatement<R>(
  database: DatabaseName,
  sql: string,
  values: readonly SqlValue[],
): Promise<Result<R>> {
  const { columns, rows, rowsAffected, insertId } = await callEngine('run', database, sql, values);
  return { rows: rows.map((row) => record<R>(columns, row)), rowsAffected, insertId };
}

export function executeNonQuery<R = Row>(
  database: DatabaseName,
  sql: string,
  values: readonly SqlValue[] = [],
): Promise<Result<R>> {
  return inTurn(database, () => runStatement<R>(database, sql, values));
}

export async function executeReader<R = Row>(
  database: DatabaseName,
  sql: string,
  values: readonly SqlValue[] = [],
): Promise<R[]> {
  return (await executeNonQuery<R>(database, sql, values)).rows;
}

/** Runs the statement once for every row of `data`. `BulkStatement` explains the order of the values. */
export async function executeNonQueryMultiple<R extends object>(
  database: DatabaseName,
  sql: string,
  data: readonly R[] | null | undefined,
  params: readonly SqlValue[],
  properties: readonly (keyof R & string)[],
  customParams: readonly CustomParam<R>[] = [],
): Promise<void> {
  if (!data?.length) return;
  await executeTransaction(database, [{ sql, data, params, properties, customParams }]);
}

type TransactionSteps = readonly (Statement | BulkStatement)[];

/**
 * Runs all steps or none. An error contains the index of the failed step. If the steps depend on the results of earlier
 * calls, pass a function. This function is called after the earlier calls have ended.
 */
export function executeTransaction(
  database: DatabaseName,
  steps: TransactionSteps | (() => TransactionSteps),
): Promise<void> {
  return inTurn(database, () => runTransaction(database, typeof steps === 'function' ? steps() : steps));
}

/** Returns a random number that identifies a transaction. */
const newStamp = () => 1 + Math.floor(Math.random() * (2 ** 31 - 1));

/**
 * True if the transaction with this stamp was stored. This can happen even if the engine loses its files during the
 * transaction. The transaction must then not be repeated, because its rows would be stored twice.
 */
async function isStored(database: DatabaseName, stamp: number): Promise<boolean> {
  const { rows } = await callEngine('run', database, 'PRAGMA user_version', []);
  return rows[0]?.[0] === stamp;
}

/** Runs the work as one transaction: all its changes are stored, or none. Call this only inside `inTurn`. */
export async function atomically(database: DatabaseName, work: () => Promise<void>): Promise<void> {
  const engine = engineNumber();
  const stamp = newStamp();
  let isWhole = false;
  try {
    const { totalChanges } = await callEngine('run', database, 'BEGIN IMMEDIATE', []);
    await work();
    await callEngine('stamp', database, totalChanges, stamp);
    isWhole = true;
    await callEngine('run', database, 'COMMIT', []);
  } catch (error) {
    // After some errors, SQLite has already rolled back by itself. So ignore errors of ROLLBACK, and report the first
    // error.
    await callEngine('run', database, 'ROLLBACK', []).catch(() => undefined);
    if (isWhole && (await isEngineRenewed(error, engine)) && (await isStored(database, stamp))) return;
    throw error;
  }
}

async function runStep(database: DatabaseName, { sql, values = [], missing }: Statement): Promise<void> {
  const { rowsAffected } = await callEngine('run', database, sql, values);
  if (missing && rowsAffected === 0) throw new DatabaseError(missing, 'unknown');
}

/** Does the same as `executeTransaction`, but must be called inside `inTurn`. */
export async function runTransaction(database: DatabaseName, steps: TransactionSteps): Promise<void> {
  let at: number | undefined;
  try {
    await atomically(database, async () => {
      for (const [index, step] of steps.entries()) {
        at = index;
        if ('data' in step) await runBulk(database, step);
        else await runStep(database, step);
      }
      at = undefined;
    });
  } catch (error) {
    const { message, code } = asDatabaseError(error);
    throw new DatabaseError(message, code, at);
  }
}

function record<R>(columns: readonly string[], values: readonly unknown[]): R {
  const row: Record<string, unknown> = {};
  for (let at = 0; at < columns.length; at++) row[columns[at] as string] = values[at];
  return row as R;
}
