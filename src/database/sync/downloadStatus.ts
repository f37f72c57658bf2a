/** Remembers whether a user's download was interrupted. The next sign-in then continues the download. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

export const downloadStatus = {
  async save(userId: Id, unfinished: boolean): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO downloadStatus (userId, unfinished) VALUES (?, ?)';
    await executeNonQuery('customer', sql, [userId, unfinished]);
  },

  /**
   * Marks the download as finished, or as given up by the user. Does nothing if the user has never completed a download
   * of all lists, because the next sign-in must then continue the download.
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
