/**
 * Which full row belongs to a header. Two users of one device may hold the same case, each with a header and a
 * full row. While a user's own full row has not been downloaded yet, another user's serves.
 */
import type { Id } from '../../core/id.ts';
import type { Statement } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';

/** Whose row serves: the user's own or, of the others, the one written last. */
const bestRow = (caseId: string, userId: string) => `ifnull(
  (SELECT userId FROM caseDetailFull WHERE id = ${caseId} AND userId = ${userId}),
  (SELECT userId FROM caseDetailFull WHERE id = ${caseId} ORDER BY lastModifiedTimeStamp DESC LIMIT 1))`;

/** Adds to `caseHeaders h` its full row `f`, one for each header. */
export const joinFullRow = `
  JOIN caseDetailFull f ON f.id = h.id AND f.userId = ${bestRow('h.id', 'h.userId')}`;

const otherColumns = columnNames('caseDetailFull').filter((column) => column !== 'userId');

/** A user who changes a case needs a full row that no download for another user can take away. */
export function keepOwnRow(userId: Id, caseId: Id): Statement {
  const sql = `
    INSERT OR IGNORE INTO caseDetailFull (userId, ${otherColumns.join(', ')})
    SELECT ?1, ${otherColumns.join(', ')} FROM caseDetailFull
    WHERE id = ?2 AND userId = ${bestRow('?2', '?1')}`;
  return { sql, values: [userId, caseId] };
}
