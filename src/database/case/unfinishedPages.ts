/** What a user has not saved on the pages that he has open, for when it cannot come back: it is named to him then. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface UnfinishedPages {
  /** Of the open case; null without one. */
  readonly caseId: number | null;
  /** One a line. */
  readonly names: string;
}

export const unfinishedPages = {
  ...tableChanges({
    save: (userId: Id, { caseId, names }: UnfinishedPages): Steps => [
      {
        sql: 'INSERT OR REPLACE INTO unfinishedPages (userId, caseId, names) VALUES (?, ?, ?)',
        values: [userId, caseId, names],
      },
    ],

    remove: (userId: Id): Steps => [
      { sql: 'DELETE FROM unfinishedPages WHERE userId = ?', values: [userId] },
    ],
  }),

  async select(userId: Id): Promise<UnfinishedPages | undefined> {
    const sql = 'SELECT caseId, names FROM unfinishedPages WHERE userId = ?';
    return (await executeReader<UnfinishedPages>('customer', sql, [userId]))[0];
  },
};
