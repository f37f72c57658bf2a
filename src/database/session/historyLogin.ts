/**
 * The online sign-ins of the user who last used the device. The app uses them to find out whether the user is new to
 * the device and has to download all lists. Also stores the user name of the last successful sign-in.
 */
import type { Id } from '../../core/id.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { executeNonQuery, executeReader, executeTransaction } from '../commands.ts';
import type { Steps } from '../steps.ts';
import { writeTime } from '../writeTime.ts';

const latestUsername = 'latestUsername';

/**
 * Stores a sign-in. First deletes the sign-ins of other users and of users without a completed download. These users
 * have to download all lists again, because their lists may be old or missing.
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

  /** Treats this sign-in as the user's first one, so that all lists are downloaded. */
  async beginAnew(userId: Id, sessionId: string): Promise<void> {
    await executeTransaction('customer', [
      { sql: 'DELETE FROM userVersion WHERE userId = ?', values: [userId] },
      { sql: 'DELETE FROM downloadStatus WHERE userId = ?', values: [userId] },
      ...save(userId, sessionId),
    ]);
  },

  /** Deletes a sign-in that was refused after it had been stored. */
  async removeLatestSession(userId: Id, sessionId: string): Promise<void> {
    const sql = 'DELETE FROM historyLogin WHERE userId = ? AND sessionId = ?';
    await executeNonQuery('customer', sql, [userId, sessionId]);
  },

  /** True if the current sign-in is the only stored sign-in of the user. It then counts as the user's first sign-in. */
  async isFirstLogin(userId: Id): Promise<boolean> {
    const sql = 'SELECT sessionId FROM historyLogin WHERE userId = ?';
    return (await executeReader('customer', sql, [userId])).length <= 1;
  },

  /** Returns the user name as it was typed, or null before the first sign-in. */
  getLatestUsername: (): string | null => localEntries.getItem(latestUsername),

  saveUsername: (username: string): void => localEntries.setItem(latestUsername, username),
};
