/**
 * Sends a long list to the engine in slices, all within one transaction. Between two slices the page can be drawn and
 * react to the user. The engine stores a slice while the next slice is prepared.
 */
import { callEngine } from './connection.ts';
import type { Change, DatabaseName, SqlValue } from './engine.ts';

/** A value that is the same for every row, or a function that returns the value for each row. */
export type CustomParam<R> = SqlValue | ((row: R, index: number, data: readonly R[]) => SqlValue);

/**
 * A statement that is run for every row of a list. Its values are `params`, then the row's `properties`, then
 * `customParams`. The list must not be changed until the transaction has ended.
 */
export interface BulkStatement<R = never> {
  readonly sql: string;
  readonly data: readonly object[] | null | undefined;
  readonly params?: readonly SqlValue[] | undefined;
  readonly properties: readonly string[];
  readonly customParams?: readonly CustomParam<R>[] | undefined;
}

/** Returns the statement with the values for the rows from `start` up to, but not including, `end`. */
export function changeForRows(statement: BulkStatement, start: number, end: number): Change {
  const { sql, params = [], properties, customParams = [] } = statement;
  const data = (statement.data ?? []) as readonly Readonly<Record<string, unknown>>[];
  const values: unknown[] = [];
  for (let index = start; index < end; index++) {
    const row = data[index] ?? {};
    values.push(...params);
    for (const property of properties) values.push(row[property]);
    for (const custom of customParams) {
      values.push(typeof custom === 'function' ? custom(row as never, index, data as never) : custom);
    }
  }
  return { sql, width: params.length + properties.length + customParams.length, values };
}

/** The number of rows in a slice. A slow phone needs about 10 ms to send a slice with twelve columns. */
const rowsPerSlice = 800;

export async function runBulk(database: DatabaseName, statement: BulkStatement): Promise<void> {
  const length = statement.data?.length ?? 0;
  let storing: Promise<void> = Promise.resolve();
  for (let start = 0; start < length; start += rowsPerSlice) {
    const slice = changeForRows(statement, start, Math.min(start + rowsPerSlice, length));
    const next = callEngine('runAll', database, [slice]);
    next.catch(() => undefined); // Avoids an unhandled rejection if the previous slice fails.
    await storing;
    storing = next;
  }
  await storing;
}
