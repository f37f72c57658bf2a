/** Remembers whether a user's download was interrupted. The next sign-in then continues the download. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

export const downloadStatus = {
  async save(userId: Id, unfinished: boolean): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO downloadStatus (userId, unfinished) VALUES (?, ?)';
    await executeNonQuery('customer', sql, [userId, unfinished]);
  },

  /**
   * Marks the download as finished, or as given up by the user. Has no effect until the user has had all lists once, so
   * that the next sign-in continues the download.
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
