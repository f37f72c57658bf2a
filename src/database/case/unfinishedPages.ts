/** What a user has not saved on the pages that he has open, for when it cannot come back: it is named to him then. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface UnfinishedPages {
  /** Of the open case; null without one. */
  readonly caseId: number | null;
  /** What is to be entered again. One a line, and so in `scans`. */
  readonly names: string;
  /** Scans that were refused, or not entered. Their user may have entered the items another way since. */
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
