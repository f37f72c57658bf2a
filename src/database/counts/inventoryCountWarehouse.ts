/**
 * The units that were counted in warehouses. Each unit has a unique id, so that the server counts the unit only once,
 * even if the unit is sent twice.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { writeTime } from '../writeTime.ts';
import { type CountedUnit, countTable } from './countTable.ts';

/** The content of a unit's barcode. */
export interface ScannedUnit {
  /** The GTIN. Empty if the unit was typed, or if its barcode has no GTIN. */
  readonly articleNumber: string;
  readonly catalog: string;
  readonly lotCode: string;
  /** The expiry date as YYMMDD. Empty if the barcode has none. */
  readonly expirationDate: string;
}

export interface WarehouseUnit extends CountedUnit, ScannedUnit {
  /** The id of the session in which the unit was scanned. */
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

  /** Deletes accepted units from the device, but only if their batch was deleted or replaced before. */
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

  /** Returns the unsent units in the order in which they were scanned. */
  selectGroupToSync(userId: Id, warehouseID: Id): Promise<WarehouseUnit[]> {
    const sql = `
      SELECT * FROM inventoryCountWarehouse
      WHERE userId = ? AND warehouseID = ? AND committedToServer <> 1 ORDER BY id`;
    return executeReader('customer', sql, [userId, warehouseID]);
  },
};
