/**
 * Helpers for the files that describe tables. These files offer each change in two forms: as an operation that runs at
 * once, and under `steps` as statements, for callers that change several tables in one transaction.
 */
import { type BulkStatement, executeTransaction, type SqlValue, type Statement } from './commands.ts';
import { replaceInto } from './replaceInto.ts';
import type { CustomerTable } from './schema/tables.ts';

export type Steps = readonly (Statement | BulkStatement)[];

type Operations<S> = {
  readonly [Name in keyof S]: S[Name] extends (...values: infer Values) => Steps
    ? (...values: Values) => Promise<void>
    : never;
};

/** Creates an operation from each function that returns statements. Each operation is one transaction. */
export function tableChanges<S extends Readonly<Record<string, (...values: never[]) => Steps>>>(
  steps: S,
): Operations<S> & { readonly steps: S } {
  const operations = Object.entries(steps).map(([name, makeSteps]) => [
    name,
    async (...values: never[]) => executeTransaction('customer', makeSteps(...values)),
  ]);
  return { ...Object.fromEntries(operations), steps };
}

/**
 * Returns the statement that stores `columns` of the records. Each record replaces the row with the same key. `common`
 * contains the columns that have the same value in all rows. If a record lacks a field, NULL or the column's default is
 * stored.
 */
export function replaceRows<R extends object>(
  table: CustomerTable,
  common: Readonly<Record<string, SqlValue>>,
  columns: readonly (keyof R & string)[],
  records: readonly R[] | null | undefined,
): BulkStatement {
  return {
    sql: replaceInto(table, [...Object.keys(common), ...columns]),
    data: records,
    params: Object.values(common),
    properties: columns,
  };
}
