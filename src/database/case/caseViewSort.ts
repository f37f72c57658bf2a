/** How each user has the case list sorted, and which cases it shows, until the user signs out. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

/** The case list's query knows the column of each key; the key itself never gets into a statement. */
const sortKeys = ['C_procDateTime', 'H_name', 'C_patient', 'P_fullName', 'PR_name'] as const;
export type SortKey = (typeof sortKeys)[number];

interface CaseViewSort {
  readonly userId: Id;
  readonly sortBy: SortKey;
  /** "all", "scheduled", "calendar" or the id of one sales representative; empty for what is downloaded. */
  readonly viewBy: string;
}

export const caseViewSort = {
  async save(userId: Id, sortBy: SortKey, viewBy: string): Promise<void> {
    const sql = 'INSERT OR REPLACE INTO caseViewSort (userId, sortBy, viewBy) VALUES (?, ?, ?)';
    await executeNonQuery('customer', sql, [userId, sortBy, viewBy]);
  },

  async deleteSort(userId: Id): Promise<void> {
    await executeNonQuery('customer', 'DELETE FROM caseViewSort WHERE userId = ?', [userId]);
  },

  async select(userId: Id): Promise<CaseViewSort | null> {
    const sql = 'SELECT userId, sortBy, viewBy FROM caseViewSort WHERE userId = ?';
    const [choice] = await executeReader<CaseViewSort>('customer', sql, [userId]);
    return choice && sortKeys.includes(choice.sortBy) ? choice : null;
  },
};
