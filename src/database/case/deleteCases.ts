/** Deletes cases with their rows in all tables. The open case and unsent cases are kept. */
import type { ConfigType } from 'dayjs';
import { type Id, isSameId } from '../../core/id.ts';
import { executeTransaction, type SqlValue } from '../commands.ts';
import { idList } from '../idList.ts';
import type { Steps } from '../steps.ts';
import { type CaseTable, caseTables, unsent } from '../unsentCases.ts';
import { caseHeaders } from './caseHeaders.ts';
import { caseInUse } from './caseInUse.ts';
import { goingCases, isOutside, outsideDays, removeLoadedDays, type SparedDays } from './purgeWindow.ts';

/** Returns the steps that delete the rows of cases in all tables, except for unsent rows. `caseIds` is an SQL query. */
function deletion(caseIds: string, values: readonly SqlValue[]): Steps {
  const ofCases = (table: CaseTable) =>
    `userId = ?1 AND ${caseTables[table]} IN (${caseIds}) AND NOT (${unsent[table]})`;
  const tables = Object.keys(caseTables) as CaseTable[];
  return [
    // A kit that also belongs to another case keeps its items.
    `DELETE FROM kitItems
    WHERE userId = ?1 AND NOT (${unsent.kitItems})
      AND kitId IN (SELECT id FROM assignedKits WHERE ${ofCases('assignedKits')})
      AND kitId NOT IN (SELECT id FROM assignedKits WHERE userId = ?1 AND caseId NOT IN (${caseIds}))`,
    `DELETE FROM casePhotoData
    WHERE userId = ?1 AND photoID IN (SELECT photoID FROM casePhotoList WHERE ${ofCases('casePhotoList')})`,
    ...tables.map((table) => `DELETE FROM ${table} WHERE ${ofCases(table)}`),
  ].map((sql) => ({ sql, values }));
}

/**
 * Selects the given cases, except for
 *
 * - cases with an unsent photo, because the user can open such a photo only in its case.
 * - new cases that were only sent for a kit check, if the user can still continue them. They have unsaved entries, but
 *   are missing in the server's lists.
 */
const removable = `
  SELECT value FROM json_each(?2)
  WHERE value NOT IN (SELECT caseId FROM waitingPhotos WHERE userId = ?1 AND isSent = 0)
    AND value NOT IN (
      SELECT id FROM caseDetailFull
      WHERE userId = ?1 AND isConfirmed = 0 AND id IN (SELECT caseId FROM caseEntries WHERE userId = ?1))`;

export async function removeCases(userId: Id, caseIds: readonly Id[]): Promise<void> {
  if (caseIds.length === 0) return;
  await executeTransaction('customer', () => {
    const deletable = caseIds.filter((id) => !isSameId(id, caseInUse.id()));
    return deletion(removable, [userId, idList(deletable)]);
  });
}

/** Deletes a case completely, including unsent changes and unsaved entries. */
export const dropSteps = (userId: Id, caseId: Id): Steps =>
  Object.entries(caseTables).map(([table, column]) => ({
    sql: `DELETE FROM ${table} WHERE userId = ? AND ${column} = ?`,
    values: [userId, caseId],
  }));

/** Deletes a case with its unsent changes. The caller must ask the user first. Does nothing if the case is open. */
export function removeDeletedCase(userId: Id, caseId: Id): Promise<void> {
  return executeTransaction('customer', () =>
    isSameId(caseId, caseInUse.id())
      ? []
      : [
          // First remove the mark "*", which says that the case has unsent changes. Otherwise `deletion` would keep the
          // kit items and photos of the case.
          ...caseHeaders.steps.updateNoSave(userId, caseId, caseId, ''),
          ...deletion('SELECT ?2', [userId, caseId]),
          ...dropSteps(userId, caseId),
        ],
  );
}

/** Selects the ids of the cases to purge. Without a header row, the surgery time in the full row decides. */
const goingRows = `
  ${goingCases} UNION
  SELECT id FROM caseDetailFull
  WHERE userId = ?1 AND ${isOutside} AND id NOT IN (SELECT id FROM caseHeaders WHERE userId = ?1)`;

/**
 * Deletes the user's cases, except for the days between `lower` and `upper` and the `spared` days. Cases on the days
 * `lower` and `upper` themselves are deleted.
 */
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
