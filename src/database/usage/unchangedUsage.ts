/** A case's usage as it stood when its page was opened, for leaving the page without saving. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { removedUsage } from './removedUsage.ts';
import { usage } from './usage.ts';

const columns = columnNames('unchangedUsage')
  .filter((column) => column !== 'id')
  .join(', ');

const removal = 'DELETE FROM unchangedUsage WHERE userId = ?1 AND caseId = ?2';
const copying = `
  INSERT INTO unchangedUsage (${columns}) SELECT ${columns} FROM usage WHERE userId = ?1 AND caseId = ?2`;

const changes = tableChanges({
  /** In the place of the copy that is there. */
  renew: (userId: Id, caseId: Id): Steps => [
    ...[removal, copying].map((sql) => ({ sql, values: [userId, caseId] })),
    ...removedUsage.steps.keep(userId, caseId),
  ],

  /** Puts the copy in the place of the case's usage. Only the rows' own ids are new. */
  restore: (userId: Id, caseId: Id): Steps => [
    ...usage.steps.removeByCaseId(userId, caseId),
    {
      sql: `
        INSERT INTO usage (${columns}) SELECT ${columns} FROM unchangedUsage
        WHERE userId = ? AND caseId = ? ORDER BY id`,
      values: [userId, caseId],
    },
    ...removedUsage.steps.revert(userId, caseId),
  ],

  /** The server may have the copied units by now; see `usage.setSent`. */
  setSent: (userId: Id, caseId: Id): Steps => [
    {
      sql: 'UPDATE unchangedUsage SET usageItemId = 0 WHERE userId = ? AND caseId = ? AND usageItemId IS NULL',
      values: [userId, caseId],
    },
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [{ sql: removal, values: [userId, caseId] }],
});

const units = (table: 'usage' | 'unchangedUsage') => `
  SELECT ${columns}, count(*) FROM ${table} WHERE userId = ?1 AND caseId = ?2 GROUP BY ${columns}`;

const differences = `
  SELECT * FROM (${units('usage')} EXCEPT ${units('unchangedUsage')})
  UNION ALL SELECT * FROM (${units('unchangedUsage')} EXCEPT ${units('usage')})`;

export const unchangedUsage = {
  ...changes,

  /** Whether the case's usage is another one than that of the copy. */
  async isOutdated(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `SELECT 1 FROM (${differences}) LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },
};
