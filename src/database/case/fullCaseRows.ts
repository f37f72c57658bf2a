/**
 * Finds the full row for a header row. Two users of one device can have the same case. Until a user's own full row is
 * downloaded, another user's full row is used. A row with unsent changes is never used for this, because only the user
 * who made the changes may see and send them.
 */
import type { Id } from '../../core/id.ts';
import { columnNames } from '../schema/tables.ts';
import type { Steps } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

const ownRow = (caseId: string, userId: string) =>
  `SELECT userId FROM caseDetailFull WHERE id = ${caseId} AND userId = ${userId}`;

/** Selects the user with the newest full row of the case. Rows with unsent changes are ignored. */
const othersRow = (caseId: string) => `
  SELECT userId FROM caseDetailFull
  WHERE id = ${caseId} AND NOT (${unsent.caseDetailFull})
  ORDER BY lastModifiedTimeStamp DESC LIMIT 1`;

/** Joins each header row `h` with exactly one full row `f`. */
export const joinFullRow = `
  JOIN caseDetailFull f
    ON f.id = h.id AND f.userId = ifnull((${ownRow('h.id', 'h.userId')}), (${othersRow('h.id')}))`;

/** Selects another user whose row of case `?2` can be used, or null if user `?1` already has a row. */
const lender = `(SELECT userId FROM (${othersRow('?2')}) WHERE NOT EXISTS (${ownRow('?2', '?1')}))`;

/**
 * Returns the SQL that copies the rows of case `?2` from the user in `lender` to user `?1`, without the `omitted`
 * columns.
 */
function copy(table: 'caseDetailFull' | 'usage' | 'caseInventoryItems', caseId: string, omitted: string[]) {
  const columns = columnNames(table).filter((column) => column !== 'userId' && !omitted.includes(column));
  return `
    INSERT INTO ${table} (userId, ${columns.join(', ')})
    SELECT ?1, ${columns.join(', ')} FROM ${table} WHERE userId = ${lender} AND ${caseId} = ?2`;
}

const accepted = 'AND committedToServer = 1';

/**
 * Copies another user's usage, requested items and full row of a case to user `?1`. The full row must be copied last:
 * as soon as the user has a full row, `lender` finds no other user. The time stamp is not copied, so the row counts as
 * outdated, and is downloaded again after the user's changes were sent.
 */
const takeOver = [
  `DELETE FROM usage WHERE userId = ?1 AND caseId = ?2 ${accepted} AND ${lender} IS NOT NULL`,
  `${copy('usage', 'caseId', ['id'])} ${accepted}`,
  `DELETE FROM caseInventoryItems WHERE userId = ?1 AND caseId = ?2 AND ${lender} IS NOT NULL`,
  copy('caseInventoryItems', 'caseId', []),
  copy('caseDetailFull', 'id', ['noSave', 'lastModifiedTimeStamp']),
];

/**
 * Called when a user changes a case. If the user has no full row of the case, copies another user's row. Changes are
 * stored only in the user's own row, which a download for another user does not replace. Usage and requested items are
 * copied too, because both are sent as complete lists.
 */
export function keepOwnRow(userId: Id, caseId: Id): Steps {
  return takeOver.map((sql) => ({ sql, values: [userId, caseId] }));
}
