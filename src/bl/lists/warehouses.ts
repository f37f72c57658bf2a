/** The stock locations from which the sales representative takes items for the open case. */
import type { Id } from '../../core/id.ts';
import { addresses } from '../../database/lists/addresses.ts';
import { replenShippingMethods } from '../../database/lists/replenShippingMethods.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { warehouses as table, type Warehouse } from '../../database/lists/warehouses.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { OpenCase } from '../case/openCase.ts';

export const warehouses = {
  /** Returns no locations if the sales representative is unknown. */
  async getAllByBranchId({ branch, record }: OpenCase): Promise<Warehouse[]> {
    const { userId } = currentSession.select();
    // A failed lookup counts as an unknown representative: the rejection becomes undefined here
    // and is not logged.
    const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id).catch(() => undefined);
    // Only undefined skips the query, so an id of 0 would still be looked up. A failure of this
    // query is not caught and rejects for the caller.
    return salesRepId === undefined ? [] : table.selectByBranchIdSalesRepId(userId, branch.id, salesRepId);
  },

  // Resolves to an array in the fixed order ship-to, replenish-to, default shipping method, so
  // callers depend on the positions. The three reads don't wait for each other, and if one fails,
  // the whole call rejects.
  getShipToReplenishTo(warehouseId: Id) {
    const { userId } = currentSession.select();
    return Promise.all([
      addresses.selectWarehouseShipTo(userId, warehouseId),
      addresses.selectWarehouseReplenishTo(userId, warehouseId),
      replenShippingMethods.selectDefault(userId),
    ]);
  },
};
