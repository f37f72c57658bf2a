/** Whether a user's download was cut off. The next sign-in then repairs it. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

export const downloadStatus = {
  async save(userId: Id, unfinished: boolean): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO downloadStatus (userId, unfinished) VALUES (?, ?)';
    await executeNonQuery('customer', sql, [userId, unfinished]);
  },

  async isDownloadUnfinished(userId: Id): Promise<boolean> {
    const sql = 'SELECT unfinished FROM downloadStatus WHERE userId = ?';
    const [status] = await executeReader<{ unfinished: number }>('customer', sql, [userId]);
    return status?.unfinished === 1;
  },
};
