/**
 * What the tables have in common that hold a list of the server: the list is stored whole, counted, and removed
 * for one user. A table's own file says which columns it has, and adds its look-ups.
 */
import { type Failure, failingWith, failureError } from '../core/failures.ts';
import type { Id } from '../core/id.ts';
import { type BulkStatement, executeNonQuery, executeTransaction } from './commands.ts';
import { countRows } from './countRows.ts';
import type { DatabaseError } from './DatabaseError.ts';
import type { SqlValue } from './engine.ts';
import { replaceInto } from './replaceInto.ts';
import type { CustomerTable } from './schema/tables.ts';

/** A column takes the record's field of the same name, the field named beside it, or what is worked out. */
type Column<R> =
  (keyof R & string) | readonly [column: string, source: (keyof R & string) | ((record: R) => SqlValue)];

interface Description<R> {
  readonly table: CustomerTable;
  /** All columns that the list fills, but `userId`. */
  readonly columns: readonly Column<R>[];
  /** What the user sees when the list cannot be removed. */
  readonly removeError: Failure;
}

export function referenceTable<R extends object>({ table, columns, removeError }: Description<R>) {
  const sources = columns.map((column) =>
    typeof column === 'string' ? ([column, column] as const) : column,
  );
  const insert = replaceInto(table, ['userId', ...sources.map(([column]) => column)]);
  const removal = `DELETE FROM ${table} WHERE userId = ?`;

  const storing = (userId: Id, list: readonly R[] | null | undefined): BulkStatement => ({
    sql: insert,
    data: list,
    params: [userId],
    properties: [],
    customParams: sources.map(([, source]) =>
      typeof source === 'function' ? source : (record: R) => record[source] as SqlValue,
    ),
  });

  return {
    /** The statement of `saveMultiple`, for callers that change more in the same transaction. */
    storing,

    /** Adds the list to what is stored; a row with the same key is replaced. */
    async saveMultiple(userId: Id, list: readonly R[] | null | undefined): Promise<void> {
      if (list?.length) await executeTransaction('customer', [storing(userId, list)]);
    },

    /** Puts a downloaded list in the place of the user's old one. When that fails, the old one stays. */
    async replaceAll(userId: Id, list: readonly R[] | null | undefined): Promise<void> {
      try {
        await executeTransaction('customer', [{ sql: removal, values: [userId] }, storing(userId, list)]);
      } catch (error) {
        throw (error as DatabaseError).step === 0 ? failureError(removeError, error) : error;
      }
    },

    count: (userId: Id): Promise<number> => countRows(table, userId),

    async remove(userId: Id): Promise<void> {
      await failingWith(removeError, () => executeNonQuery('customer', removal, [userId]));
    },
  };
}
