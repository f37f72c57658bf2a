/** The stock locations from which a representative takes what was used in the open case. */
import type { Id } from '../../core/id.ts';
import { addresses } from '../../database/lists/addresses.ts';
import { replenShippingMethods } from '../../database/lists/replenShippingMethods.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { warehouses as table, type Warehouse } from '../../database/lists/warehouses.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { OpenCase } from '../case/openCase.ts';

export const warehouses = {
  /** Those of the case's representative in its branch; none when the representative is unknown. */
  async getAllByBranchId({ branch, record }: OpenCase): Promise<Warehouse[]> {
    const { userId } = currentSession.select();
    const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id).catch(() => undefined);
    return salesRepId === undefined ? [] : table.selectByBranchIdSalesRepId(userId, branch.id, salesRepId);
  },

  /** Where a location ships to, what replenishes it, and the replenishment method that is offered first. */
  getShipToReplenishTo(warehouseId: Id) {
    const { userId } = currentSession.select();
    return Promise.all([
      addresses.selectWarehouseShipTo(userId, warehouseId),
      addresses.selectWarehouseReplenishTo(userId, warehouseId),
      replenShippingMethods.selectDefault(userId),
    ]);
  },
};
