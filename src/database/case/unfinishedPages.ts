/**
 * Describes the entries on open pages that the user has not saved yet. If the user is signed out before saving, the
 * entries are lost, and the app shows these descriptions after the next sign-in.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface UnfinishedPages {
  /** The id of the open case, or null if no case is open. */
  readonly caseId: number | null;
  /** The descriptions of the entries, one on each line. */
  readonly names: string;
  /** Scans that were refused or not entered, one on each line. The user may have entered these items in another way. */
  readonly scans: string;
}

export const unfinishedPages = {
  ...tableChanges({
    save: (userId: Id, { caseId, names, scans }: UnfinishedPages): Steps => [
      {
        sql: 'INSERT OR REPLACE INTO unfinishedPages (userId, caseId, names, scans) VALUES (?, ?, ?, ?)',
        values: [userId, caseId, names, scans],
      },
    ],

    remove: (userId: Id): Steps => [
      { sql: 'DELETE FROM unfinishedPages WHERE userId = ?', values: [userId] },
    ],
  }),

  async select(userId: Id): Promise<UnfinishedPages | undefined> {
    const sql = 'SELECT caseId, names, scans FROM unfinishedPages WHERE userId = ?';
    return (await executeReader<UnfinishedPages>('customer', sql, [userId]))[0];
  },
};
