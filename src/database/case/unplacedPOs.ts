/**
 * PO numbers that were entered while the customer still had another form for them, one for the case or one for each
 * company. They found no place in their case, and stay until their user has read that.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

interface UnplacedPO {
  readonly caseId: number;
  readonly po: string;
}

export const unplacedPOs = {
  ...tableChanges({
    add: (userId: Id, caseId: Id, numbers: readonly string[]): Steps =>
      numbers.map((po) => ({
        sql: 'INSERT OR IGNORE INTO unplacedPOs (userId, caseId, po) VALUES (?, ?, ?)',
        values: [userId, caseId, po],
      })),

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
    executeReader('customer', 'SELECT caseId, po FROM unplacedPOs WHERE userId = ?', [userId]),
};
