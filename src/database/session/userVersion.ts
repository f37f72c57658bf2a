/** The app version with which a user has downloaded all lists. Users who have not had all lists yet have no row. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery } from '../commands.ts';

export const userVersion = {
  async save(userId: Id, version: string): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO userVersion (userId, version) VALUES (?, ?)';
    await executeNonQuery('customer', sql, [userId, version]);
  },
};
