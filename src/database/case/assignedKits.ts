/** The kits that the server has assigned to each case. The same kit can be used in several cases, one after another. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { caseHeaders } from './caseHeaders.ts';

export interface AssignedKit {
  readonly id: Id;
  readonly name: string;
  /** The id of a warehouse. */
  readonly locationId: Id | null;
  readonly statusId: Id | null;
  /** The status of the kit in this case. If it is 7, the user cannot select the kit's items as used. */
  readonly caseKitInstanceStatusId: Id | null;
}

export interface AssignedKitRow extends AssignedKit {
  readonly userId: number;
  readonly caseId: number;
  readonly id: number;
}

const changes = tableChanges({
  /** Stores the kits of a case, and clears the flag for downloading the case (`updateDetail`). */
  saveMultiple: (userId: Id, caseId: Id, kits: readonly AssignedKit[] | null | undefined): Steps => [
    replaceRows(
      'assignedKits',
      { userId, caseId },
      ['id', 'locationId', 'name', 'statusId', 'caseKitInstanceStatusId'],
      kits,
    ),
    ...caseHeaders.steps.changeUpdateDetail(userId, caseId, 0),
  ],

  removeAll: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM assignedKits WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

export const assignedKits = {
  ...changes,

  select(userId: Id, caseId: Id): Promise<AssignedKitRow[]> {
    const sql = 'SELECT * FROM assignedKits WHERE userId = ? AND caseId = ? ORDER BY id';
    return executeReader('customer', sql, [userId, caseId]);
  },
};
