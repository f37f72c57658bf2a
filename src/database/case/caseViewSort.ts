/** How each user sorts the case list, and which view they have chosen. Both are deleted when the user signs out. */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';

/** The ways to sort the case list. These texts are not column names: `caseList.ts` selects the column for each text. */
const sortKeys = ['C_procDateTime', 'H_name', 'C_patient', 'P_fullName', 'PR_name'] as const;
export type SortKey = (typeof sortKeys)[number];

interface CaseViewSort {
  readonly userId: Id;
  readonly sortBy: SortKey;
  /** "all", "scheduled" or the id of a sales representative. Empty if the user has not chosen a view. */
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
