/**
 * Which full row belongs to a header. Two users of one device may hold the same case, each with a header and a
 * full row. While a user's own full row has not been downloaded yet, another user's serves, unless that user has
 * changes in it which the server does not have: those are nobody else's to see, and even less to send.
 */
import type { Id } from '../../core/id.ts';
import { columnNames } from '../schema/tables.ts';
import type { Steps } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

const ownRow = (caseId: string, userId: string) =>
  `SELECT userId FROM caseDetailFull WHERE id = ${caseId} AND userId = ${userId}`;

/** Of the rows that may serve, the one written last. */
const othersRow = (caseId: string) => `
  SELECT userId FROM caseDetailFull
  WHERE id = ${caseId} AND NOT (${unsent.caseDetailFull})
  ORDER BY lastModifiedTimeStamp DESC LIMIT 1`;

/** Adds to `caseHeaders h` its full row `f`, one for each header. */
export const joinFullRow = `
  JOIN caseDetailFull f
    ON f.id = h.id AND f.userId = ifnull((${ownRow('h.id', 'h.userId')}), (${othersRow('h.id')}))`;

/** The other user whose row serves the user ?1 for the case ?2; nobody once the user has a row. */
const lender = `(SELECT userId FROM (${othersRow('?2')}) WHERE NOT EXISTS (${ownRow('?2', '?1')}))`;

/** Copies the lender's rows of the case. `others` are the columns that the copy does not take over. */
function copy(table: 'caseDetailFull' | 'usage' | 'caseInventoryItems', caseId: string, others: string[]) {
  const columns = columnNames(table).filter((column) => column !== 'userId' && !others.includes(column));
  return `
    INSERT INTO ${table} (userId, ${columns.join(', ')})
    SELECT ?1, ${columns.join(', ')} FROM ${table} WHERE userId = ${lender} AND ${caseId} = ?2`;
}

const accepted = 'AND committedToServer = 1';

/**
 * The full row, with the `usageTimestamp` of that usage, comes last, since there is no lender afterwards. Without the
 * time of its writing it never counts as current, and is downloaded as soon as the user's changes are sent.
 */
const takeOver = [
  `DELETE FROM usage WHERE userId = ?1 AND caseId = ?2 ${accepted} AND ${lender} IS NOT NULL`,
  `${copy('usage', 'caseId', ['id'])} ${accepted}`,
  `DELETE FROM caseInventoryItems WHERE userId = ?1 AND caseId = ?2 AND ${lender} IS NOT NULL`,
  copy('caseInventoryItems', 'caseId', []),
  copy('caseDetailFull', 'id', ['noSave', 'lastModifiedTimeStamp']),
];

/**
 * A user who changes a case needs a full row that no download for another user can take away. The usage that the
 * server has accepted and the requested items come with it, since both are sent as whole lists.
 */
export function keepOwnRow(userId: Id, caseId: Id): Steps {
  return takeOver.map((sql) => ({ sql, values: [userId, caseId] }));
}
