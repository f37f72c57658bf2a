/** A case's usage as it stood when its page was opened, for leaving the page without saving. */
import type { Id } from '../../core/id.ts';
import { columnNames } from '../schema/tables.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { removedUsage } from './removedUsage.ts';
import type { UsageRow } from './usageReads.ts';

/** An upload is no change of its user's: what it notes of a unit is not copied. */
const columns = columnNames('usage')
  .filter((column) => column !== 'id' && column !== 'sentValues')
  .join(', ');

const removal = 'DELETE FROM unchangedUsage WHERE userId = ?1 AND caseId = ?2';
const copying = `
  INSERT INTO unchangedUsage (${columns}, unitId) SELECT ${columns}, id FROM usage WHERE userId = ?1 AND caseId = ?2`;

export const unchangedUsage = tableChanges({
  /** In the place of the copy that is there. */
  renew: (userId: Id, caseId: Id): Steps => [
    ...[removal, copying].map((sql) => ({ sql, values: [userId, caseId] })),
    ...removedUsage.steps.keep(userId, caseId),
  ],

  /** The server may have the copied units by now, or has refused them all; see `usage.setSent`. */
  setSent: (userId: Id, caseId: Id, usageItemId: 0 | null, sending = 0): Steps => [
    {
      sql: `
        UPDATE unchangedUsage SET usageItemId = ?1, sending = iif(usageItemId IS 0 AND ?1 IS 0, sending, ?2)
        WHERE userId = ?3 AND caseId = ?4 AND ifnull(usageItemId, 0) = 0`,
      values: [usageItemId, sending, userId, caseId],
    },
  ],

  /** The server has accepted them: a unit of the same item that is only here was entered later. */
  commitSent: (userId: Id, caseId: Id): Steps => [
    {
      sql: `
        UPDATE unchangedUsage SET committedToServer = 1
        WHERE userId = ? AND caseId = ? AND usageItemId = 0 AND serverValues IS NULL`,
      values: [userId, caseId],
    },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [{ sql: removal, values: [userId, caseId] }],
});

/** As it stood when the copy was taken. */
export interface CopiedUnit extends UsageRow {
  /** Its row among the case's usage; nothing in a copy of an earlier version. */
  readonly unitId: number | null;
}
