/**
 * The changes to used units that were not saved before the user was signed out or the phone ended the app. The next
 * sign-in saves these changes. From then on, the user cannot discard them by leaving the case without saving. The next
 * time the user leaves the case, a message lists the changes.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import type { UsageRow } from './usageReads.ts';

interface InterruptedUnit extends Pick<UsageRow, 'catalog' | 'lotCode'> {
  readonly change: 'recorded' | 'changed' | 'removed';
}

const keep = (change: InterruptedUnit['change'], units: string) => `
  INSERT INTO interruptedUsage (userId, caseId, catalog, lotCode, change)
  SELECT unit.userId, unit.caseId, unit.catalog, unit.lotCode, '${change}' FROM ${units} AND unit.userId = ?`;

const choices = (unit: string) =>
  ['inventoryLoc', 'shipTo', 'replShipMethod', 'notes', 'unitActualPrice', 'priceException']
    .map((column) => `${unit}.${column}`)
    .join();

export const interruptedUsage = {
  ...tableChanges({
    /**
     * Marks all unsaved changes to the user's units as saved, and lists these changes in `interruptedUsage`. Must not
     * be called while a case is open.
     */
    saveAll: (userId: Id): Steps =>
      [
        keep('recorded', 'usage unit WHERE isSaved = 0'),
        keep('removed', 'removedUsage unit WHERE isSaved = 0'),
        keep(
          'changed',
          `usage unit JOIN unchangedUsage former ON unitId = unit.id
          WHERE (${choices('unit')}) IS NOT (${choices('former')})`,
        ),
        'UPDATE usage SET isSaved = 1 WHERE userId = ?',
        'UPDATE removedUsage SET isSaved = 1 WHERE userId = ?',
        'DELETE FROM unchangedUsage WHERE userId = ?',
      ].map((sql) => ({ sql, values: [userId] })),

    removeByCaseId: (userId: Id, caseId: Id): Steps => [
      { sql: 'DELETE FROM interruptedUsage WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
    ],
  }),

  /**
   * Returns the changes in the case. If the user recorded or changed a unit and removed the unit later, the change is
   * left out, unless `unchangedUsage` contains a copy from which the unit can be restored.
   */
  select(userId: Id, caseId: Id): Promise<InterruptedUnit[]> {
    const isIn = (table: 'usage' | 'unchangedUsage') =>
      `(catalog, ifnull(lotCode, '')) IN (
        SELECT catalog, ifnull(lotCode, '') FROM ${table} WHERE userId = ?1 AND caseId = ?2)`;
    const sql = `
      SELECT catalog, lotCode, change FROM interruptedUsage WHERE userId = ?1 AND caseId = ?2
      AND (change = 'removed' OR ${isIn('usage')} OR ${isIn('unchangedUsage')})`;
    return executeReader('customer', sql, [userId, caseId]);
  },
};
