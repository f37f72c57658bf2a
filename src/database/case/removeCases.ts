import { type Id, isSameId } from '../../core/id.ts';
import { executeTransaction } from '../commands.ts';
import { idList } from '../idList.ts';
import { unsent } from '../unsentCases.ts';
import { caseInUse } from './caseInUse.ts';

const these = 'IN (SELECT value FROM json_each(?2))';

const statements = [
  // A kit that also serves a case that stays keeps its items.
  `DELETE FROM kitItems
  WHERE userId = ?1 AND NOT (${unsent.kitItems})
    AND kitId IN (SELECT id FROM assignedKits WHERE userId = ?1 AND caseId ${these})
    AND kitId NOT IN (SELECT id FROM assignedKits WHERE userId = ?1 AND caseId NOT ${these})`,
  `DELETE FROM assignedKits WHERE userId = ?1 AND caseId ${these} AND NOT (${unsent.assignedKits})`,
  `DELETE FROM caseDetailFull WHERE userId = ?1 AND id ${these} AND NOT (${unsent.caseDetailFull})`,
  `DELETE FROM caseHeaders WHERE userId = ?1 AND id ${these} AND NOT (${unsent.caseHeaders})`,
];

/** Removes these cases of the user, each with its kits and their items. The open one and those that are unsent stay whole. */
export async function removeCases(userId: Id, caseIds: readonly Id[]): Promise<void> {
  if (caseIds.length === 0) return;
  await executeTransaction('customer', () => {
    const going = caseIds.filter((id) => !isSameId(id, caseInUse.id()));
    return statements.map((sql) => ({ sql, values: [userId, idList(going)] }));
  });
}
