/** The units counted in a warehouse. Each has an id of its own, by which the server knows one that it gets again. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { writeTime } from '../writeTime.ts';
import { type CountedUnit, countTable } from './countTable.ts';

/** What a scan says of a unit. */
export interface ScannedUnit {
  /** The GTIN; empty for a unit that was typed. */
  readonly articleNumber: string;
  readonly catalog: string;
  readonly lotCode: string;
  /** YYMMDD, or empty. */
  readonly expirationDate: string;
}

export interface WarehouseUnit extends CountedUnit, ScannedUnit {
  /** Of the sign-in under which the unit was scanned. */
  readonly sessionId: string;
  readonly itemUniqueId: string;
}

const { reads, changes } = countTable('inventoryCountWarehouse', 'warehouseID', 'warehouses');

const operations = tableChanges({
  save: (userId: Id, warehouseID: Id, unit: ScannedUnit, sessionId: string): Steps => [
    replaceRows(
      'inventoryCountWarehouse',
      {
        userId,
        warehouseID,
        sessionId,
        committedToServer: 0,
        addedDate: writeTime(),
        itemUniqueId: crypto.randomUUID(),
      },
      ['articleNumber', 'catalog', 'lotCode', 'expirationDate'],
      [unit],
    ),
    ...changes.noteName(userId, warehouseID),
  ],

  /** The accepted units that belong to no batch any more. */
  removeCommittedItems: (userId: Id, warehouseID: Id): Steps => [
    {
      sql: `
        DELETE FROM inventoryCountWarehouse
        WHERE userId = ?1 AND warehouseID = ?2 AND committedToServer = 1 AND NOT EXISTS (
          SELECT 1 FROM inventoryCountBatch WHERE userId = ?1 AND warehouseId = ?2 AND batchId > 0)`,
      values: [userId, warehouseID],
    },
  ],

  removeByWarehouse: changes.removeAll,
  removeById: changes.removeById,
  markAsSent: changes.markAsSent,
  updateSectionCommitted: changes.markAsCommitted,
  markAsFailed: changes.markAsFailed,
});

export const inventoryCountWarehouse = {
  ...operations,
  selectGroup: reads.selectGroup<WarehouseUnit>,
  selectById: reads.selectById,
  selectCount: reads.selectCount,
  selectQuantity: reads.selectQuantity,
  selectUnsentPlaces: reads.selectUnsentPlaces,

  /** What the server does not have yet, in the order in which it was scanned. */
  selectGroupToSync(userId: Id, warehouseID: Id): Promise<WarehouseUnit[]> {
    const sql = `
      SELECT * FROM inventoryCountWarehouse
      WHERE userId = ? AND warehouseID = ? AND committedToServer <> 1 ORDER BY id`;
    return executeReader('customer', sql, [userId, warehouseID]);
  },
};
