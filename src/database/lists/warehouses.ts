/**
 * The stock locations. A location can have several rows, for different branches, representatives or lists of addresses.
 */
import type { Id } from '../../core/id.ts';
import { executeNonQuery, executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';
import { lookUpPlaces } from './lookUpPlaces.ts';

export interface WarehouseRecord {
  readonly id: number;
  readonly name: string | null;
  readonly subInventoryLocationNum: string | null;
  /**
   * The ids of the addresses for replenishments, with "," between them. `shipAddresses` contains the ids for shipments.
   */
  readonly replAddresses: Id | null;
  readonly shipAddresses: Id | null;
  readonly includeInAudit: number;
  /** 1 if the location is never offered, 3 if it is the first in the list when stock is counted. */
  readonly warehouseTypeId: number;
  readonly branchId: number;
  readonly branchName: string;
  /** The `originalSalesRepID` of the representative. */
  readonly salesRepId: number | null;
}

export interface Warehouse
  extends Omit<WarehouseRecord, 'includeInAudit' | 'warehouseTypeId' | 'salesRepId'> {
  readonly userId: number;
  /**
   * The day on which the location's stock was last downloaded, as "M/D/YY". Null after each download of the locations.
   */
  readonly inventoryDate: string | null;
}

export type CountedWarehouse = Pick<WarehouseRecord, 'id' | 'name' | 'warehouseTypeId' | 'branchName'>;

const place = 'userId, id, name, subInventoryLocationNum, replAddresses, shipAddresses';

export const warehouses = {
  ...referenceTable<WarehouseRecord>({
    table: 'warehouses',
    columns: [
      'id',
      'name',
      'subInventoryLocationNum',
      'replAddresses',
      'shipAddresses',
      'includeInAudit',
      'warehouseTypeId',
      'branchId',
      'branchName',
      'salesRepId',
    ],
    removeError: [1108, 'msgErrorDownloadingWarehouses'],
  }),

  async saveInventoryDate(userId: Id, warehouseId: Id, date: string): Promise<void> {
    const sql = 'UPDATE warehouses SET inventoryDate = ? WHERE userId = ? AND id = ?';
    await executeNonQuery('customer', sql, [date, userId, warehouseId]);
  },

  /** `salesRepId` is the representative's `originalSalesRepID`. */
  selectByBranchIdSalesRepId(userId: Id, branchId: Id, salesRepId: Id): Promise<Warehouse[]> {
    const sql = `
      SELECT ${place}, inventoryDate, branchId, branchName FROM warehouses
      WHERE userId = ? AND branchId = ? AND salesRepId = ? AND warehouseTypeId <> 1 ORDER BY name`;
    return lookUpPlaces(sql, [userId, branchId, salesRepId]);
  },

  /** Returns the location that has exactly this pair of addresses, or undefined. Rejects if the query fails. */
  async selectByAddresses(
    userId: Id,
    replenishTo: Id,
    shipTo: Id,
  ): Promise<Omit<Warehouse, 'inventoryDate' | 'branchId' | 'branchName'> | undefined> {
    const sql = `
      SELECT ${place} FROM warehouses
      WHERE userId = ? AND replAddresses = ? AND shipAddresses = ? ORDER BY rowid LIMIT 1`;
    const [warehouse] = await executeReader<Warehouse>('customer', sql, [userId, replenishTo, shipTo]);
    return warehouse;
  },

  /** Returns the locations whose stock can be counted. */
  selectForAudit(userId: Id): Promise<CountedWarehouse[]> {
    const sql = `
      SELECT DISTINCT id, name, warehouseTypeId, branchName FROM warehouses
      WHERE userId = ? AND warehouseTypeId <> 1 ORDER BY warehouseTypeId <> 3, name`;
    return executeReader('customer', sql, [userId]);
  },
};
