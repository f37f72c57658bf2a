/**
 * Hands a long list to the engine in slices, all within one transaction. Between two slices the page can
 * draw and answer the finger; the engine stores one slice while the next is made ready.
 */
import { callEngine } from './connection.ts';
import type { DatabaseName, SqlValue } from './engine.ts';

/** A value that is the same for every row, or one that is worked out for each. */
export type CustomParam<R> = SqlValue | ((row: R, index: number, data: readonly R[]) => SqlValue);

/**
 * One statement, run for every row of a list. Its values are `params`, then the row's `properties`, then
 * `customParams`. The list must stay as it is until the transaction has settled.
 */
export interface BulkStatement<R = never> {
  readonly sql: string;
  readonly data: readonly object[] | null | undefined;
  readonly params?: readonly SqlValue[] | undefined;
  readonly properties: readonly string[];
  readonly customParams?: readonly CustomParam<R>[] | undefined;
}

/** Adds the values with which the statement runs for one row of its list. */
export function addRowValues(
  values: unknown[],
  statement: BulkStatement,
  row: Readonly<Record<string, unknown>>,
  index: number,
): void {
  const { params, properties, customParams, data } = statement;
  if (params) values.push(...params);
  for (const property of properties) values.push(row[property]);
  for (const custom of customParams ?? []) {
    values.push(typeof custom === 'function' ? custom(row as never, index, data as never) : custom);
  }
}

/** A slice this long takes a slow phone some 10 ms to hand over. */
const valuesPerSlice = 10_000;

export async function runBulk(database: DatabaseName, statement: BulkStatement): Promise<void> {
  const { sql, params = [], properties, customParams = [] } = statement;
  const data = (statement.data ?? []) as readonly Readonly<Record<string, unknown>>[];
  const width = params.length + properties.length + customParams.length;
  const rowsPerSlice = Math.max(1, Math.floor(valuesPerSlice / width));
  let storing: Promise<void> = Promise.resolve();
  for (let start = 0; start < data.length; start += rowsPerSlice) {
    const end = Math.min(start + rowsPerSlice, data.length);
    const values: unknown[] = [];
    for (let index = start; index < end; index++) {
      addRowValues(values, statement, data[index] ?? {}, index);
    }
    const next = callEngine('runForRows', database, sql, width, values);
    next.catch(() => undefined); // Awaited one turn later, or not at all when the slice before it failed.
    await storing;
    storing = next;
  }
  await storing;
}
