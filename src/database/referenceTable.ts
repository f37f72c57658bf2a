/**
 * The common operations of all tables that contain a list from the server, such as the hospitals: store, replace, count
 * and delete the list of one user. The file of each table describes the columns and adds the queries.
 */
import { type Failure, failingWith, failureError } from '../core/failures.ts';
import type { Id } from '../core/id.ts';
import { type BulkStatement, executeNonQuery, executeTransaction } from './commands.ts';
import { countRows } from './countRows.ts';
import type { DatabaseError } from './DatabaseError.ts';
import type { SqlValue } from './engine.ts';
import { replaceInto } from './replaceInto.ts';
import type { CustomerTable } from './schema/tables.ts';

/** A column and the source of its value: the record's field of the same name, another field, or a function. */
type Column<R> =
  (keyof R & string) | readonly [column: string, source: (keyof R & string) | ((record: R) => SqlValue)];

interface Description<R> {
  readonly table: CustomerTable;
  /** The columns that are stored from the list. The column `userId` is added automatically. */
  readonly columns: readonly Column<R>[];
  /** The error that the user sees if the list cannot be deleted. */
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
    /** Returns the statement that `saveMultiple` runs, for callers that change other tables in the same transaction. */
    storing,

    /** Adds the list to the stored rows. A stored row with the same key is replaced. */
    async saveMultiple(userId: Id, list: readonly R[] | null | undefined): Promise<void> {
      if (list?.length) await executeTransaction('customer', [storing(userId, list)]);
    },

    /** Replaces the user's stored list with the downloaded list. If this fails, the old list is kept. */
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
