/**
 * A copy of the open case's usage, which is restored if the user leaves the case without saving. Each copy contains the
 * row id of its unit (`unitId`). A save or a download can give the units new row ids. The copy is then renewed.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { type Steps, tableChanges } from '../steps.ts';

const columns = columnNames('usage')
  .filter((column) => column !== 'id')
  .join(', ');

const ofCase = 'WHERE userId = ?1 AND caseId = ?2';
const removal = `DELETE FROM unchangedUsage ${ofCase}`;

const inTurn = (userId: Id, caseId: Id, ...statements: readonly string[]): Steps =>
  statements.map((sql) => ({ sql, values: [userId, caseId] }));

/** The columns that the user can change. */
const chosen =
  'catalog, lotCode, inventoryLoc, shipTo, replShipMethod, notes, unitActualPrice, priceException';
const units = `SELECT id, ${chosen} FROM usage ${ofCase}`;
const copies = `SELECT unitId, ${chosen} FROM unchangedUsage ${ofCase}`;
const differences = `
  SELECT 1 FROM (${units} EXCEPT ${copies}) UNION ALL SELECT 1 FROM (${copies} EXCEPT ${units}) LIMIT 1`;

export const unchangedUsage = {
  ...tableChanges({
    /** Marks the current usage as saved, and replaces the copy with the current usage. */
    renew: (userId: Id, caseId: Id): Steps =>
      inTurn(
        userId,
        caseId,
        `UPDATE usage SET isSaved = 1 ${ofCase}`,
        `UPDATE removedUsage SET isSaved = 1 ${ofCase}`,
        removal,
        `INSERT INTO unchangedUsage (${columns}, unitId) SELECT ${columns}, id FROM usage ${ofCase}`,
      ),

    restore: (userId: Id, caseId: Id): Steps =>
      inTurn(
        userId,
        caseId,
        `DELETE FROM usage ${ofCase}`,
        `INSERT INTO usage (${columns}, id) SELECT ${columns}, unitId FROM unchangedUsage ${ofCase}`,
        `DELETE FROM removedUsage ${ofCase} AND isSaved = 0`,
        removal,
      ),
  }),

  /** Returns true if the usage was changed after it was copied. */
  async isOutdated(userId: Id, caseId: Id): Promise<boolean> {
    return (await executeReader('customer', differences, [userId, caseId])).length > 0;
  },
};
