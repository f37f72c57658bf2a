/**
 * The user's choices for the next units: where used stock is replenished, where goods are shipped, and the shipping
 * method. The pages Add Items and Select Items have their own addresses, but share the method.
 */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { isSameId } from '../../core/id.ts';
import { addresses } from '../../database/lists/addresses.ts';
import {
  type ReplenShippingMethod,
  replenShippingMethods,
} from '../../database/lists/replenShippingMethods.ts';
import type { Named, OpenCase } from '../case/openCase.ts';
import { warehouses } from '../lists/warehouses.ts';

export type ReplenMethod = Pick<ReplenShippingMethod, 'id' | 'name' | 'description'>;

/** The id 0 means that no address is chosen. */
export interface Destination {
  readonly replenishTo: Named;
  readonly shipTo: Named;
}

/** The location from whose stock the user picks items. */
export interface StockLocation extends Named {
  /** When the stock was last downloaded, or null if it was never downloaded. */
  readonly inventoryDate: string | null;
}

export interface UsageChoices {
  addItems: Destination;
  selectItems: Destination;
  location: StockLocation | undefined;
  /** Undefined until a method is set. `noMethod` if the user wants none. */
  method: ReplenMethod | undefined;
}

const noPlace: Named = { id: 0, name: '' };
export const noMethod: ReplenMethod = { id: 0, name: '', description: '' };
export const nowhere: Destination = { replenishTo: noPlace, shipTo: noPlace };

/** Called when the user opens the usage from the page of the case. */
export function resetUsageChoices(openCase: OpenCase): UsageChoices {
  const choices = { addItems: nowhere, selectItems: nowhere, location: undefined, method: undefined };
  openCase.usageChoices = choices;
  return choices;
}

export const usageChoices = (openCase: OpenCase): UsageChoices =>
  openCase.usageChoices ?? resetUsageChoices(openCase);

/** Returns the first addresses of the hospital, except for the blank address, which means "none". */
async function ofHospital({ userId, branch, record }: OpenCase): Promise<Partial<Destination>> {
  const blank = await addresses.selectBlankAddressByUserIdBranchId(userId, branch.id);
  const [[replenishTo], [shipTo]] = await Promise.all([
    addresses.selectHospitalReplenishTo(userId, record.hospital.id, blank?.id),
    addresses.selectHospitalShipTo(userId, record.hospital.id, blank?.id),
  ]);
  return { ...(replenishTo && { replenishTo }), ...(shipTo && { shipTo }) };
}

async function ofBranch({ userId, branch }: OpenCase): Promise<Partial<Destination>> {
  const blank = await addresses.selectBlankAddressByUserIdBranchId(userId, branch.id);
  return blank ? { replenishTo: blank, shipTo: blank } : {};
}

async function chooseDefaultMethod(openCase: OpenCase): Promise<void> {
  const method = await replenShippingMethods.selectDefault(openCase.userId);
  usageChoices(openCase).method ??= method;
}

/**
 * Sets default addresses for Add Items. A consignment case uses the hospital's own stock, so its defaults are the
 * addresses of the hospital.
 */
export async function completeAddItems(openCase: OpenCase): Promise<void> {
  const isConsignment = openCase.record.caseStatusID === CASE_STATUS_CODE.RECONCILED;
  const [defaults] = await Promise.all([
    isConsignment ? ofHospital(openCase) : ofBranch(openCase),
    chooseDefaultMethod(openCase),
  ]);
  const choices = usageChoices(openCase);
  const { replenishTo, shipTo } = choices.addItems;
  choices.addItems = {
    replenishTo: replenishTo.id ? replenishTo : (defaults.replenishTo ?? noPlace),
    shipTo: shipTo.id ? shipTo : (defaults.shipTo ?? noPlace),
  };
}

/** By default, items from this location are replenished to the same location. */
export async function chooseLocation(openCase: OpenCase, location: StockLocation): Promise<void> {
  if (isSameId(location.id, usageChoices(openCase).location?.id)) return;
  const [[shipTo], [replenishTo], method] = await warehouses.getShipToReplenishTo(location.id);
  const choices = usageChoices(openCase);
  choices.location = location;
  choices.selectItems = { replenishTo: replenishTo ?? noPlace, shipTo: shipTo ?? noPlace };
  choices.method ??= method;
}

/** Returns the default addresses for items from the kits or the catalog. */
export async function placesFor(
  openCase: OpenCase,
  source: 'select_from_assigned_kits' | 'select_from_catalog',
): Promise<Partial<Destination>> {
  const [blank] = await Promise.all([ofBranch(openCase), chooseDefaultMethod(openCase)]);
  // If the branch does not offer the blank address, the user must choose an address.
  return source === 'select_from_catalog' && blank.shipTo ? ofHospital(openCase) : blank;
}
