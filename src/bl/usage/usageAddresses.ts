/** Where used units of the open case can be replenished to and shipped to. */
import { type Address, addresses } from '../../database/lists/addresses.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import type { OpenCase } from '../case/openCase.ts';

/** Those of the representative and those that all of the branch share. */
export async function getReplenishTo({ userId, record, branch }: OpenCase): Promise<Address[]> {
  const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id);
  return addresses.selectReplenishToByBranchIdBySalesRepId(userId, branch.id, salesRepId);
}

export async function getShipTo({ userId, record, branch }: OpenCase): Promise<Address[]> {
  const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id);
  return addresses.selectShipToByBranchIdBySalesRep(userId, branch.id, salesRepId);
}
