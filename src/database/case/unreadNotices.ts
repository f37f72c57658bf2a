/** The notices that users have not read yet. See `bl/unreadNotices.ts`. */
import type { Id } from '../../core/id.ts';
import { executeReader, executeTransaction } from '../commands.ts';
import { requireOpen } from '../customerDatabase.ts';
import type { User } from '../session/currentSession.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsentByItself } from '../unsentCases.ts';

export interface UnreadNotice {
  /** 0 if the notice is not about a case. */
  readonly caseId: number;
  /** The counted place, such as "warehouse 12" or "hospital 7". Empty if the notice is not about a count. */
  readonly place: string;
  readonly number: number | null;
  readonly text: string;
  /**
   * 1 if the notice is about unsent work: the case, or the units counted in `place`. The notice is outdated as soon as
   * the server has accepted this work.
   */
  readonly isOfUnsent: 0 | 1;
}

const { steps, ...operations } = tableChanges({
  /** Adds notices. Deletes equal older notices, and older notices about the same unsent case or count. */
  add: (userId: Id, notices: readonly UnreadNotice[]): Steps => [
    ...steps.remove(userId, notices),
    {
      sql: 'DELETE FROM unreadNotices WHERE userId = ? AND caseId = ? AND place = ? AND isOfUnsent = 1',
      data: notices.filter(({ isOfUnsent }) => isOfUnsent),
      params: [userId],
      properties: ['caseId', 'place'],
    },
    {
      sql: `
        INSERT INTO unreadNotices (userId, caseId, place, number, text, isOfUnsent) VALUES (?, ?, ?, ?, ?, ?)`,
      data: notices,
      params: [userId],
      properties: ['caseId', 'place', 'number', 'text', 'isOfUnsent'],
    },
  ],

  remove: (userId: Id, notices: readonly UnreadNotice[]): Steps => [
    {
      sql: 'DELETE FROM unreadNotices WHERE userId = ? AND caseId = ? AND place = ? AND text = ?',
      data: notices,
      params: [userId],
      properties: ['caseId', 'place', 'text'],
    },
  ],

  removeUntrue: (userId: Id): Steps => [
    {
      sql: `
        DELETE FROM unreadNotices WHERE userId = ?1 AND isOfUnsent = 1 AND CASE place
          WHEN '' THEN caseId NOT IN
            (SELECT id FROM caseHeaders WHERE userId = ?1 AND (${unsentByItself.caseHeaders}))
          ELSE place NOT IN (
            SELECT 'warehouse ' || warehouseID FROM inventoryCountWarehouse
            WHERE userId = ?1 AND ${unsentByItself.inventoryCountWarehouse}
            UNION ALL
            SELECT 'hospital ' || hospitalID FROM inventoryCount WHERE userId = ?1 AND ${unsentByItself.inventoryCount})
          END`,
      values: [userId],
    },
  ],
});

export const unreadNotices = {
  ...operations,
  steps,

  /** Rejects if the database of another customer is open by now. */
  change: ({ customer, userId }: User, getSteps: (userId: Id) => Steps): Promise<void> =>
    executeTransaction('customer', () => {
      requireOpen(customer);
      return getSteps(userId);
    }),

  selectAll: (userId: Id): Promise<UnreadNotice[]> =>
    executeReader('customer', 'SELECT * FROM unreadNotices WHERE userId = ? ORDER BY rowid', [userId]),
};
