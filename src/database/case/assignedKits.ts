/** The kits that the server has assigned to each case. One kit may serve several cases, one after another. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { caseHeaders } from './caseHeaders.ts';

export interface AssignedKit {
  readonly id: Id;
  readonly name: string;
  /** A warehouse. */
  readonly locationId: Id | null;
  readonly statusId: Id | null;
  /** 7: the kit's items are not offered for the case's usage. */
  readonly caseKitInstanceStatusId: Id | null;
}

export interface AssignedKitRow extends AssignedKit {
  readonly userId: number;
  readonly caseId: number;
  readonly id: number;
}

const changes = tableChanges({
  /** The case's header then counts as up to date. */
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
