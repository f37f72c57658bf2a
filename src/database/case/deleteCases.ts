/** Deletes cases with everything that hangs on them. The open case stays whole, and so do those that are unsent. */
import type { ConfigType } from 'dayjs';
import { type Id, isSameId } from '../../core/id.ts';
import { executeTransaction, type SqlValue } from '../commands.ts';
import { idList } from '../idList.ts';
import type { Steps } from '../steps.ts';
import { type CaseTable, caseTables, unsent } from '../unsentCases.ts';
import { caseHeaders } from './caseHeaders.ts';
import { caseInUse } from './caseInUse.ts';
import { goingCases, isOutside, outsideDays, removeLoadedDays, type SparedDays } from './purgeWindow.ts';

/** `going` is a query for the ids of the user ?1's cases. */
function deletion(going: string, values: readonly SqlValue[]): Steps {
  const ofGoing = (table: CaseTable) =>
    `userId = ?1 AND ${caseTables[table]} IN (${going}) AND NOT (${unsent[table]})`;
  const tables = Object.keys(caseTables) as CaseTable[];
  return [
    // A kit that also serves a case that stays keeps its items.
    `DELETE FROM kitItems
    WHERE userId = ?1 AND NOT (${unsent.kitItems})
      AND kitId IN (SELECT id FROM assignedKits WHERE ${ofGoing('assignedKits')})
      AND kitId NOT IN (SELECT id FROM assignedKits WHERE userId = ?1 AND caseId NOT IN (${going}))`,
    `DELETE FROM casePhotoData
    WHERE userId = ?1 AND photoID IN (SELECT photoID FROM casePhotoList WHERE ${ofGoing('casePhotoList')})`,
    ...tables.map((table) => `DELETE FROM ${table} WHERE ${ofGoing(table)}`),
  ].map((sql) => ({ sql, values }));
}

/** But for those with a photo that is still to be sent: nobody could reach it any more. */
const withoutPhotos = `
  SELECT value FROM json_each(?2)
  WHERE value NOT IN (SELECT caseId FROM waitingPhotos WHERE userId = ?1 AND isSent = 0)`;

export async function removeCases(userId: Id, caseIds: readonly Id[]): Promise<void> {
  if (caseIds.length === 0) return;
  await executeTransaction('customer', () => {
    const going = caseIds.filter((id) => !isSameId(id, caseInUse.id()));
    return deletion(withoutPhotos, [userId, idList(going)]);
  });
}

/** With all that its user had entered in it, and still to send. */
export const dropSteps = (userId: Id, caseId: Id): Steps =>
  Object.entries(caseTables).map(([table, column]) => ({
    sql: `DELETE FROM ${table} WHERE userId = ? AND ${column} = ?`,
    values: [userId, caseId],
  }));

/** Its user has given it up. The open case stays. */
export function removeDeletedCase(userId: Id, caseId: Id): Promise<void> {
  return executeTransaction('customer', () =>
    isSameId(caseId, caseInUse.id())
      ? []
      : [
          // First its kits and photos, which are not spared any more.
          ...caseHeaders.steps.updateNoSave(userId, caseId, caseId, ''),
          ...deletion('SELECT ?2', [userId, caseId]),
          ...dropSteps(userId, caseId),
        ],
  );
}

/** A row without a header goes by its own surgery time. */
const goingRows = `
  ${goingCases} UNION
  SELECT id FROM caseDetailFull
  WHERE userId = ?1 AND ${isOutside} AND id NOT IN (SELECT id FROM caseHeaders WHERE userId = ?1)`;

/** Removes the user's cases up to and including the day `lower` and from the day `upper` on, but for the spared days. */
export function purgeCases(
  userId: Id,
  lower: ConfigType,
  upper: ConfigType,
  spared?: SparedDays,
): Promise<void> {
  return executeTransaction('customer', () => {
    const days = outsideDays(userId, lower, upper, spared);
    return [...deletion(goingRows, days), { sql: removeLoadedDays, values: days.slice(0, 5) }];
  });
}
