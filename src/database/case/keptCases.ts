/** Cases that the company has deleted, but the user keeps. A sync does not ask about them again. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export const keptCases = {
  ...tableChanges({
    add: (userId: Id, caseId: Id): Steps => [
      { sql: 'INSERT OR IGNORE INTO keptCases (userId, caseId) VALUES (?, ?)', values: [userId, caseId] },
    ],

    remove: (userId: Id, caseId: Id): Steps => [
      { sql: 'DELETE FROM keptCases WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
    ],
  }),

  async has(userId: Id, caseId: Id): Promise<boolean> {
    const sql = 'SELECT 1 FROM keptCases WHERE userId = ? AND caseId = ?';
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },
};
