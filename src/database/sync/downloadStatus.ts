/** Whether a user's download was cut off. The next sign-in then repairs it. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

export const downloadStatus = {
  async save(userId: Id, unfinished: boolean): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO downloadStatus (userId, unfinished) VALUES (?, ?)';
    await executeNonQuery('customer', sql, [userId, unfinished]);
  },

  /**
   * The download is over, or the user leaves it as it is. As long as some list has never come at all, the next sign-in
   * goes on with it all the same.
   */
  async end(userId: Id): Promise<void> {
    const sql = `UPDATE downloadStatus SET unfinished = 0
      WHERE userId = ? AND userId IN (SELECT userId FROM userVersion)`;
    await executeNonQuery('customer', sql, [userId]);
  },

  async isDownloadUnfinished(userId: Id): Promise<boolean> {
    const sql = 'SELECT unfinished FROM downloadStatus WHERE userId = ?';
    const [status] = await executeReader<{ unfinished: number }>('customer', sql, [userId]);
    return status?.unfinished === 1;
  },
};
