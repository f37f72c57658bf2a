/**
 * Which full row belongs to a header. Two users of one device may hold the same case, each with a header and a
 * full row. While a user's own full row has not been downloaded yet, another user's serves.
 */
import type { Id } from '../../core/id.ts';
import { type CustomerTable, columnNames } from '../schema/tables.ts';
import type { Steps } from '../steps.ts';

/** Whose row serves: the user's own or, of the others, the one written last. */
const bestRow = (caseId: string, userId: string) => `ifnull(
  (SELECT userId FROM caseDetailFull WHERE id = ${caseId} AND userId = ${userId}),
  (SELECT userId FROM caseDetailFull WHERE id = ${caseId} ORDER BY lastModifiedTimeStamp DESC LIMIT 1))`;

/** Adds to `caseHeaders h` its full row `f`, one for each header. */
export const joinFullRow = `
  JOIN caseDetailFull f ON f.id = h.id AND f.userId = ${bestRow('h.id', 'h.userId')}`;

/** Copies the rows of the one whose full row serves, as long as the user has none of his own. */
function copyRows(table: CustomerTable, caseId: 'id' | 'caseId', which: string): string {
  const columns = columnNames(table).filter(
    (column) => column !== 'userId' && (column !== 'id' || caseId === 'id'),
  );
  return `
    INSERT OR IGNORE INTO ${table} (userId, ${columns.join(', ')})
    SELECT ?1, ${columns.join(', ')} FROM ${table}
    WHERE ${caseId} = ?2 AND userId = ${bestRow('?2', '?1')} AND ${which}
      AND NOT EXISTS (SELECT 1 FROM caseDetailFull WHERE userId = ?1 AND id = ?2)`;
}

const copies = [
  copyRows('usage', 'caseId', 'committedToServer = 1'),
  copyRows('caseInventoryItems', 'caseId', 'true'),
  copyRows('caseDetailFull', 'id', 'true'),
];

/**
 * A user who changes a case needs a full row that no download for another user can take away. An upload replaces
 * whole lists on the server, so those that the other user has of it come along.
 */
export function keepOwnRow(userId: Id, caseId: Id): Steps {
  return copies.map((sql) => ({ sql, values: [userId, caseId] }));
}
