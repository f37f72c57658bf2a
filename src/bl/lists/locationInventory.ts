/** The items in stock at a location, which are downloaded only when the user asks for them. */
import dayjs from 'dayjs';
import { failureError } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { type StockRecord, warehouseInventory } from '../../database/lists/warehouseInventory.ts';
import { warehouses } from '../../database/lists/warehouses.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { requestData } from '../../synchronization/download.ts';
import { isOnline } from '../connectivity.ts';

interface StockBatch {
  readonly warehouseInventoryWSes?: readonly StockRecord[] | null;
  readonly hasMore: unknown;
}

let continueDownload = true;

export const locationInventory = {
  /**
   * Downloads the stock in several batches. The old stock is deleted only when the first batch has arrived. Returns
   * today's date, which the page shows as the date of the stock.
   */
  async downloadInventory(warehouseId: Id): Promise<string> {
    if (!isOnline()) throw failureError([1084, 'msgOfflineRefresh'], undefined);
    continueDownload = true;
    const { customer, userId, sessionId } = currentSession.select();
    for (let batchNumber = 1; ; batchNumber++) {
      const values = { customer, sessionId, warehouseId, batchNumber };
      const batch = await requestData<StockBatch>('getWarehouseInventoryV2', values);
      const { warehouseInventoryWSes: stock, hasMore } = batch;
      if (!Array.isArray(stock) && typeof hasMore !== 'boolean')
        throw new Error('There is no stock in the reply.');
      requireOpen(customer);
      await executeTransaction('customer', [
        ...(batchNumber === 1 ? warehouseInventory.steps.deleteByWarehouse(userId, warehouseId) : []),
        ...warehouseInventory.steps.saveMultiple(userId, warehouseId, stock ?? []),
      ]);
      if (hasMore !== true || !continueDownload) break;
    }
    const date = dayjs().format('M/D/YY');
    await warehouses.saveInventoryDate(userId, warehouseId, date).catch(log);
    return date;
  },

  /** Stops the download as soon as the present batch is stored. */
  cancelDownload(): void {
    continueDownload = false;
  },

  getCount: (warehouseId: Id) => warehouseInventory.count(currentSession.select().userId, warehouseId),

  getPage: (warehouseId: Id, cat: string, desc: string, kit: string, page: number, size: number) =>
    warehouseInventory.getPage(currentSession.select().userId, warehouseId, cat, desc, kit, page, size),
};
