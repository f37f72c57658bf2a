/**
 * The sign-ins on line of the user who signed in last, by which the app knows that a user is new to the device
 * and needs everything. They count from the one after which the user has received the lists. Beside it, the user name
 * that was let in last.
 */
import type { Id } from '../../core/id.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { executeNonQuery, executeReader, executeTransaction } from '../commands.ts';
import type { Steps } from '../steps.ts';
import { writeTime } from '../writeTime.ts';

const latestUsername = 'latestUsername';

/**
 * Other users' sign-ins are forgotten: whoever comes back after another starts anew, as his lists may be old. So does a user whose first download never came to its end.
 */
const save = (userId: Id, sessionId: string): Steps => [
  { sql: 'DELETE FROM userVersion WHERE userId <> ?', values: [userId] },
  { sql: 'DELETE FROM historyLogin WHERE userId NOT IN (SELECT userId FROM userVersion)' },
  {
    sql: 'INSERT INTO historyLogin (userId, sessionId, date) VALUES (?, ?, ?)',
    values: [userId, sessionId, writeTime()],
  },
];

export const historyLogin = {
  async save(userId: Id, sessionId: string): Promise<void> {
    await executeTransaction('customer', save(userId, sessionId));
  },

  /** This sign-in becomes the user's first, after which every list is downloaded. */
  async beginAnew(userId: Id, sessionId: string): Promise<void> {
    await executeTransaction('customer', [
      { sql: 'DELETE FROM userVersion WHERE userId = ?', values: [userId] },
      { sql: 'DELETE FROM downloadStatus WHERE userId = ?', values: [userId] },
      ...save(userId, sessionId),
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
