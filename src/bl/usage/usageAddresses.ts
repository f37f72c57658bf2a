/** The addresses to which the used units of the open case can be replenished or shipped. */
import { type Address, addresses } from '../../database/lists/addresses.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import type { OpenCase } from '../case/openCase.ts';

/** Returns the addresses of the sales representative, and those that the whole branch uses. */
export async function getReplenishTo({ userId, record, branch }: OpenCase): Promise<Address[]> {
  const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id);
  return addresses.selectReplenishToByBranchIdBySalesRepId(userId, branch.id, salesRepId);
}

export async function getShipTo({ userId, record, branch }: OpenCase): Promise<Address[]> {
  const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id);
  return addresses.selectShipToByBranchIdBySalesRep(userId, branch.id, salesRepId);
}
