/**
 * What users have entered in cases without saving, as one text for each user and case. `bl/case/unsavedEntries.ts`
 * writes and reads these texts. A new case that was never stored has the id 0.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface StoredEntries {
  readonly caseId: number;
  readonly entries: string;
}

export const caseEntries = {
  ...tableChanges({
    save: (userId: Id, caseId: Id, entries: string): Steps => [
      {
        sql: 'INSERT OR REPLACE INTO caseEntries (userId, caseId, entries) VALUES (?, ?, ?)',
        values: [userId, caseId, entries],
      },
    ],

    remove: (userId: Id, caseId: Id): Steps => [
      { sql: 'DELETE FROM caseEntries WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
    ],
  }),

  /** Returns the entries of all cases, the newest first. */
  selectAll: (userId: Id): Promise<StoredEntries[]> =>
    executeReader('customer', 'SELECT * FROM caseEntries WHERE userId = ? ORDER BY rowid DESC', [userId]),

  async select(userId: Id, caseId: Id): Promise<string | undefined> {
    const sql = 'SELECT entries FROM caseEntries WHERE userId = ? AND caseId = ?';
    const [row] = await executeReader<StoredEntries>('customer', sql, [userId, caseId]);
    return row?.entries;
  },
};
