/** A case's usage as it stood when its page was opened, for leaving the page without saving. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { removedUsage } from './removedUsage.ts';
import { isOwn, takeBack } from './unitChanges.ts';
import { type ReplacedUnit, usage } from './usage.ts';
import type { UsageRow } from './usageReads.ts';

/** An upload is no change of its user's: what it notes of a unit is not copied. */
const columns = columnNames('usage')
  .filter((column) => column !== 'id' && column !== 'sentValues')
  .join(', ');

const removal = 'DELETE FROM unchangedUsage WHERE userId = ?1 AND caseId = ?2';
const copying = `
  INSERT INTO unchangedUsage (${columns}, unitId) SELECT ${columns}, id FROM usage WHERE userId = ?1 AND caseId = ?2`;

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

  /** Of the copied units these come back. */
  restoreUnits: (copies: readonly Pick<UsageRow, 'id'>[]): Steps => [
    {
      sql: `INSERT INTO usage (${columns}) SELECT ${columns} FROM unchangedUsage WHERE id = ?`,
      data: copies,
      properties: ['id'],
    },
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

const units = (table: 'usage' | 'unchangedUsage') => `
  SELECT ${columns}, count(*) FROM ${table} WHERE userId = ?1 AND caseId = ?2 GROUP BY ${columns}`;

const differences = `
  SELECT * FROM (${units('usage')} EXCEPT ${units('unchangedUsage')})
  UNION ALL SELECT * FROM (${units('unchangedUsage')} EXCEPT ${units('usage')})`;

/** As it stood when the copy was taken. */
export interface CopiedUnit extends UsageRow {
  /** Its row among the case's usage; nothing in a copy of an earlier version. */
  readonly unitId: number | null;
}

type Item = Pick<UsageRow, 'catalog' | 'lotCode' | 'rfid'>;
const isSameItem = (one: Item) => (other: Pick<UsageRow, 'catalog' | 'lotCode'> & { rfid?: string | null }) =>
  one.catalog === other.catalog && one.lotCode === other.lotCode && (one.rfid || '') === (other.rfid || '');

export const unchangedUsage = {
  ...changes,

  /**
   * For usage that has come anew from the server since the copy was taken, or been sent: takes back only what was
   * entered here since, unit by unit.
   */
  async undo(userId: Id, caseId: Id): Promise<Steps> {
    const read = 'SELECT * FROM unchangedUsage WHERE userId = ? AND caseId = ?';
    const [units, copy] = await Promise.all([
      usage.selectUsagesByCaseId(userId, caseId),
      executeReader<UsageRow>('customer', read, [userId, caseId]),
    ]);
    const unused = [...copy];
    const take = (isWanted: (row: UsageRow) => boolean) => {
      const index = unused.findIndex(isWanted);
      return index < 0 ? undefined : unused.splice(index, 1)[0];
    };
    const going: number[] = [];
    const coming: ReplacedUnit[] = [];
    for (const unit of units.filter(({ committedToServer }) => committedToServer !== 1)) {
      const { id, usageItemId } = unit;
      if (isOwn(unit)) {
        if (!take((row) => row.committedToServer !== 1 && isSameItem(unit)(row))) going.push(id);
      } else {
        // Edited, and perhaps not only now.
        const isSame = isSameItem(unit);
        const before = take((row) => row.usageItemId === usageItemId && (usageItemId !== 0 || isSame(row)));
        if (before) {
          const { committedToServer } = before;
          coming.push({ ...unit, ...takeBack(unit, before), id, committedToServer });
        }
      }
    }
    return [
      ...usage.steps.removeByIds(going),
      ...usage.steps.replaceUnits(coming),
      ...removedUsage.steps.undo(userId, caseId),
    ];
  },

  /** Whether the case's usage is another one than that of the copy. */
  async isOutdated(userId: Id, caseId: Id): Promise<boolean> {
    const sql = `SELECT 1 FROM (${differences}) LIMIT 1`;
    return (await executeReader('customer', sql, [userId, caseId])).length > 0;
  },
};
