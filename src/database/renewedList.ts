/**
 * A long list that arrives in batches. What has arrived takes the place of the old rows with the same key at once;
 * old rows that did not come again are deleted after the last batch. So a download that is cut off costs the user
 * no row. New rows are told from old ones by SQLite's row number, which is higher than all others in the table.
 */
import type { Id } from '../core/id.ts';
import { executeNonQuery, executeReader } from './commands.ts';
import type { CustomerTable } from './schema/tables.ts';

export interface RenewedList<Entry> {
  /** Up to this row the table is old: to be asked before the first batch is stored. */
  lastOldRow(): Promise<number>;
  store(userId: Id, entries: readonly Entry[], lastOldRow: number): Promise<void>;
  countNew(userId: Id, lastOldRow: number): Promise<number>;
  deleteOld(userId: Id, lastOldRow: number): Promise<void>;
}

export function renewedList<Entry>(
  table: CustomerTable,
  store: RenewedList<Entry>['store'],
): RenewedList<Entry> {
  const counting = `SELECT count(*) AS count FROM ${table} WHERE userId = ? AND rowid > ?`;
  const removal = `DELETE FROM ${table} WHERE userId = ? AND rowid <= ?`;
  return {
    store,

    async lastOldRow() {
      const sql = `SELECT max(rowid) AS last FROM ${table}`;
      const [row] = await executeReader<{ last: number | null }>('customer', sql);
      return row?.last ?? 0;
    },

    async countNew(userId, lastOldRow) {
      const [row] = await executeReader<{ count: number }>('customer', counting, [userId, lastOldRow]);
      return row?.count ?? 0;
    },

    async deleteOld(userId, lastOldRow) {
      await executeNonQuery('customer', removal, [userId, lastOldRow]);
    },
  };
}
