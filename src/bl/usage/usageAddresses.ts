/** Where used units of the open case can be replenished to and shipped to. */
import type { Id } from '../../core/id.ts';
import { type Address, addresses } from '../../database/lists/addresses.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import type { OpenCase } from '../case/openCase.ts';

/** Those of the representative and those that all of the branch share; of the case's own branch without another. */
export async function getReplenishTo(
  { userId, record, branch }: OpenCase,
  branchId: Id = branch.id,
): Promise<Address[]> {
  const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id);
  return addresses.selectReplenishToByBranchIdBySalesRepId(userId, branchId, salesRepId);
}

export async function getShipTo(
  { userId, record, branch }: OpenCase,
  branchId: Id = branch.id,
): Promise<Address[]> {
  const salesRepId = await salesReps.selectOriginalSalesRepId(record.salesRep.id);
  return addresses.selectShipToByBranchIdBySalesRep(userId, branchId, salesRepId);
}
