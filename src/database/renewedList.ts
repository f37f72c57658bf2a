/**
 * Stores a long list that is downloaded in batches. Each downloaded entry replaces the old row with the same key. Old
 * rows that are not in the new list are deleted only with the last batch. So the user always has the whole list, even
 * if the download is interrupted. The next download then continues with the first missing batch. New rows have higher
 * row numbers (`rowid`) than all old rows.
 */
import type { Id } from '../core/id.ts';
import { executeNonQuery, executeReader, executeTransaction } from './commands.ts';
import { unfinishedListsTable } from './schema/catalogTables.ts';
import { type CustomerTable, createTable } from './schema/tables.ts';
import type { Steps } from './steps.ts';

/** The state of a download. */
interface Renewal {
  /** The highest row number in the table before the download began. */
  readonly lastOldRow: number;
  /** The number of the next batch, counted from 1. */
  readonly batchDue: number;
}

export interface Batch<Entry> {
  readonly entries: readonly Entry[];
  readonly hasMore: boolean;
}

export interface RenewedList<Entry> {
  /**
   * Begins a download, or continues an interrupted download. `total` is the number of entries that the server has, or
   * undefined if the server was not asked.
   */
  begin(userId: Id, total: number | string | undefined): Promise<Renewal>;
  /** Stores the next batch, and returns the new state of the download. */
  store(userId: Id, renewal: Renewal, batch: Batch<Entry>): Promise<Renewal>;
  countNew(userId: Id, renewal: Renewal): Promise<number>;
}

interface Description<Entry> {
  readonly table: CustomerTable;
  /**
   * The name of the table's search index. The first download creates this index after the last batch, because updating
   * the index with each batch would double the time.
   */
  readonly index: string;
  readonly storing: (userId: Id, entries: readonly Entry[], lastOldRow: number) => Steps;
}

/**
 * An interrupted download is not continued if it began more than this number of milliseconds ago. The server's list may
 * have changed, even if it has the same length, and the remaining batches might lack some entries.
 */
const longestBreak = 86_400_000;

export function renewedList<Entry>({ table, index, storing }: Description<Entry>): RenewedList<Entry> {
  const ofList = `userId = ? AND list = '${table}'`;
  // EXISTS checks that the new rows were not deleted.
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
