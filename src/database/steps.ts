/**
 * How a table object offers its changes: each as an operation of its own, and, under `steps`, as the statements
 * of it, for callers that change several tables in one transaction.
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

/** Every operation is one transaction, however many statements it has. */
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
 * Stores the records' `columns`, each in place of the row with the same key. `common` holds the columns that are
 * alike in all. What a record lacks takes the column's default where the column must have a value.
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
