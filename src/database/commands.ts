/**
 * The one way to the two local databases. Every call is one transaction; those of one database run in the
 * order in which they were called, whether or not the caller waits for them.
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
  /** Row id of the last inserted row. */
  readonly insertId: number;
}

export interface Statement {
  readonly sql: string;
  readonly values?: readonly SqlValue[];
  /** In a transaction: what to say when it changes no row, which then counts as a failure. */
  readonly missing?: string;
}

const queues: Record<DatabaseName, Promise<unknown>> = {
  default: Promise.resolve(),
  customer: Promise.resolve(),
};

export const isFileFailure = (error: unknown) => isOfKind(asDatabaseError(error).code, 'IO_ERROR');

const probes = ['PRAGMA shrink_memory', 'SELECT count(*) FROM sqlite_schema'];

/** A full device fails in the same way, but can still be read. A new engine might not get going there. */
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

/** Whether the engine failed since it had lost its files. By then another one has taken its place. */
async function isEngineRenewed(error: unknown, engine: number): Promise<boolean> {
  if (!isFileFailure(error)) return false;
  if (engine === engineNumber() && !(await areFilesLost())) return false;
  await renewEngine(engine);
  return true;
}

/** A phone may take its files from an app in the background. They are opened anew then, and the work done once more. */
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
 * Waits for everything that was asked of the database before, then does the work alone. Work that has lost its files
 * begins again from the start.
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

/** For work in its turn that goes on after a failure; any other failure comes here by itself. */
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

/** `R` is what the caller knows of the statement's columns. */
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

/** Runs the statement once for every row of `data`; see `BulkStatement` for the order of its values. */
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
 * Runs all steps or none. The rejection's `step` says which one failed. A function is asked for the steps when their
 * turn has come, for steps that depend on what was called before.
 */
export function executeTransaction(
  database: DatabaseName,
  steps: TransactionSteps | (() => TransactionSteps),
): Promise<void> {
  return inTurn(database, () => runTransaction(database, typeof steps === 'function' ? steps() : steps));
}

/** Any other one than that of the transaction before. */
const newStamp = () => 1 + Math.floor(Math.random() * (2 ** 31 - 1));

/** Files that are lost while a transaction is being stored may have all of it: to run it again would double it. */
async function isStored(database: DatabaseName, stamp: number): Promise<boolean> {
  const { rows } = await callEngine('run', database, 'PRAGMA user_version', []);
  return rows[0]?.[0] === stamp;
}

/** For work that already has its turn: all that it changes is stored, or nothing. */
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
    // The first failure is the one to tell; after some of them SQLite has rolled back by itself.
    await callEngine('run', database, 'ROLLBACK', []).catch(() => undefined);
    if (isWhole && (await isEngineRenewed(error, engine)) && (await isStored(database, stamp))) return;
    throw error;
  }
}

async function runStep(database: DatabaseName, { sql, values = [], missing }: Statement): Promise<void> {
  const { rowsAffected } = await callEngine('run', database, sql, values);
  if (missing && rowsAffected === 0) throw new DatabaseError(missing, 'unknown');
}

/** `executeTransaction` for work that already has its turn. */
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
