/** The app version with which a user has downloaded all lists. A user who has never downloaded all lists has no row. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery } from '../commands.ts';

export const userVersion = {
  async save(userId: Id, version: string): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO userVersion (userId, version) VALUES (?, ?)';
    await executeNonQuery('customer', sql, [userId, version]);
  },
};
