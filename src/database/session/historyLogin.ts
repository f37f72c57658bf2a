/**
 * The sign-ins on line of the user who signed in last, by which the app knows that a user is new to the device
 * and needs everything. Beside it, the user name that was entered last.
 */
import type { Id } from '../../core/id.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { executeNonQuery, executeReader, executeTransaction } from '../commands.ts';
import { writeTime } from '../writeTime.ts';

const latestUsername = 'latestUsername';

export const historyLogin = {
  /** Other users' sign-ins are forgotten: whoever comes back after another starts anew. */
  async save(userId: Id, sessionId: string): Promise<void> {
    await executeTransaction('customer', [
      {
        sql: 'INSERT INTO historyLogin (userId, sessionId, date) VALUES (?, ?, ?)',
        values: [userId, sessionId, writeTime()],
      },
      { sql: 'DELETE FROM historyLogin WHERE userId <> ?', values: [userId] },
    ]);
  },

  /** For a sign-in that was refused after all. */
  async removeLatestSession(userId: Id, sessionId: string): Promise<void> {
    const sql = 'DELETE FROM historyLogin WHERE userId = ? AND sessionId = ?';
    await executeNonQuery('customer', sql, [userId, sessionId]);
  },

  /** The sign-in that has just been completed is already on record. */
  async isFirstLogin(userId: Id): Promise<boolean> {
    const sql = 'SELECT sessionId FROM historyLogin WHERE userId = ?';
    return (await executeReader('customer', sql, [userId])).length <= 1;
  },

  /** As it was typed; nothing before the first sign-in. */
  getLatestUsername: (): string | null => localEntries.getItem(latestUsername),

  saveUsername: (username: string): void => localEntries.setItem(latestUsername, username),
};
