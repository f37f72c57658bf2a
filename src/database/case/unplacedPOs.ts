/**
 * PO numbers that found no place in their case: the customer has another form for them by now, one for the case or one for
 * each company, or nothing of the company is left in the case. They stay until their user has read that.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

export interface UnplacedPO {
  readonly caseId: number;
  readonly po: string;
  /** Of which nothing is left in the case. */
  readonly companyId: string | null;
}

export const unplacedPOs = {
  ...tableChanges({
    add: (userId: Id, caseId: Id, numbers: readonly Omit<UnplacedPO, 'caseId'>[]): Steps => [
      {
        sql: 'INSERT OR IGNORE INTO unplacedPOs (userId, caseId, po, companyId) VALUES (?, ?, ?, ?)',
        data: numbers,
        params: [userId, caseId],
        properties: ['po', 'companyId'],
      },
    ],

    remove: (userId: Id, read: readonly UnplacedPO[]): Steps => [
      {
        sql: 'DELETE FROM unplacedPOs WHERE userId = ? AND caseId = ? AND po = ?',
        data: read,
        params: [userId],
        properties: ['caseId', 'po'],
      },
    ],
  }),

  selectAll: (userId: Id): Promise<UnplacedPO[]> =>
    executeReader('customer', 'SELECT caseId, po, companyId FROM unplacedPOs WHERE userId = ?', [userId]),
};
