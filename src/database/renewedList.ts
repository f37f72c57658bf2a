/**
 * A long list that arrives in batches. What has arrived takes the place of the old rows with the same key at once;
 * old rows that did not come again are deleted with the last batch. So a download that is cut off costs the user no
 * row, and the next one goes on with the batch that was due. New rows are told from old ones by SQLite's row number,
 * which is higher than all others in the table.
 */
import type { Id } from '../core/id.ts';
import { executeNonQuery, executeReader, executeTransaction } from './commands.ts';
import { unfinishedListsTable } from './schema/catalogTables.ts';
import { type CustomerTable, createTable } from './schema/tables.ts';
import type { Steps } from './steps.ts';

/** One download of the list, with all its interruptions. */
interface Renewal {
  /** Up to this row the table is old. */
  readonly lastOldRow: number;
  /** Batches count from 1. */
  readonly batchDue: number;
}

export interface Batch<Entry> {
  readonly entries: readonly Entry[];
  readonly hasMore: boolean;
}

export interface RenewedList<Entry> {
  /** `total` is how many entries the server has; nothing when nobody has asked it. */
  begin(userId: Id, total: number | string | undefined): Promise<Renewal>;
  /** Stores the batch that is due, and gives what is to be done after it. */
  store(userId: Id, renewal: Renewal, batch: Batch<Entry>): Promise<Renewal>;
  countNew(userId: Id, renewal: Renewal): Promise<number>;
}

interface Description<Entry> {
  readonly table: CustomerTable;
  /** Takes as long to keep up to date, batch by batch, as all the rest; a first fill makes it at the end. */
  readonly index: string;
  readonly storing: (userId: Id, entries: readonly Entry[], lastOldRow: number) => Steps;
}

/**
 * With other entries the batches are cut elsewhere, and some would never come. An equal number does not prove that they
 * are the same, so nothing is continued that is older than a day.
 */
const longestBreak = 86_400_000;

export function renewedList<Entry>({ table, index, storing }: Description<Entry>): RenewedList<Entry> {
  const ofList = `userId = ? AND list = '${table}'`;
  // All that had come may have been deleted since.
  const reading = `
    SELECT lastOldRow, batchDue FROM unfinishedLists
    WHERE ${ofList} AND total = ? AND begun BETWEEN ? AND ? AND EXISTS (
      SELECT 1 FROM ${table} WHERE userId = unfinishedLists.userId AND rowid > lastOldRow
    )`;
  const beginning = `
    INSERT OR REPLACE INTO unfinishedLists (userId, list, total, begun, lastOldRow, batchDue)
    SELECT ?, '${table}', ?, ?, ifnull(max(rowid), 0), 1 FROM ${table}
    RETURNING lastOldRow, batchDue`;
  const noting = `UPDATE unfinishedLists SET batchDue = ? WHERE ${ofList}`;
  const forgetting = `DELETE FROM unfinishedLists WHERE ${ofList}`;
  const removal = `DELETE FROM ${table} WHERE userId = ? AND rowid <= ?`;
  const counting = `SELECT count(*) AS count FROM ${table} WHERE userId = ? AND rowid > ?`;

  const readOrBegin = async (userId: Id, total: string | undefined): Promise<Renewal> => {
    const now = Date.now();
    const [unfinished] = await executeReader<Renewal>('customer', reading, [
      userId,
      total,
      now - longestBreak,
      now,
    ]);
    if (unfinished) return unfinished;
    const [begun] = await executeReader<Renewal>('customer', beginning, [userId, total, now]);
    if (!begun) throw new Error(`The download of ${table} cannot begin.`);
    return begun;
  };

  return {
    async begin(userId, total) {
      await executeNonQuery('customer', unfinishedListsTable);
      const renewal = await readOrBegin(userId, total === undefined ? undefined : String(total));
      if (renewal.lastOldRow === 0) await executeNonQuery('customer', `DROP INDEX IF EXISTS ${index}`);
      return renewal;
    },

    async store(userId, { lastOldRow, batchDue }, { entries, hasMore }) {
      const next = batchDue + 1;
      const following: Steps = hasMore
        ? [{ sql: noting, values: [next, userId] }]
        : [
            { sql: removal, values: [userId, lastOldRow] },
            { sql: forgetting, values: [userId] },
            ...createTable(table),
          ];
      await executeTransaction('customer', [...storing(userId, entries, lastOldRow), ...following]);
      return { lastOldRow, batchDue: next };
    },

    async countNew(userId, { lastOldRow }) {
      const [row] = await executeReader<{ count: number }>('customer', counting, [userId, lastOldRow]);
      return row?.count ?? 0;
    },
  };
}
