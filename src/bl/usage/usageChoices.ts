/**
 * What the user has chosen for the units to come: where the used stock is replenished to, where goods go, and how. Add
 * Items and Select Items have a pair of addresses each; the method serves both.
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

/** A place with id 0 is none. */
export interface Destination {
  readonly replenishTo: Named;
  readonly shipTo: Named;
}

/** From which items are picked. */
export interface StockLocation extends Named {
  /** From when its stock is; nothing when it was never fetched. */
  readonly inventoryDate: string | null;
}

export interface UsageChoices {
  addItems: Destination;
  selectItems: Destination;
  location: StockLocation | undefined;
  /** None as long as nobody has decided; `noMethod` when the user wants none. */
  method: ReplenMethod | undefined;
}

const noPlace: Named = { id: 0, name: '' };
export const noMethod: ReplenMethod = { id: 0, name: '', description: '' };
export const nowhere: Destination = { replenishTo: noPlace, shipTo: noPlace };

/** They begin anew each time the user comes from the page of the case. */
export function resetUsageChoices(openCase: OpenCase): UsageChoices {
  const choices = { addItems: nowhere, selectItems: nowhere, location: undefined, method: undefined };
  openCase.usageChoices = choices;
  return choices;
}

export const usageChoices = (openCase: OpenCase): UsageChoices =>
  openCase.usageChoices ?? resetUsageChoices(openCase);

/** The first addresses of the case's hospital, besides the one that stands for "none". */
async function ofHospital({ userId, branch, record }: OpenCase): Promise<Partial<Destination>> {
  const blank = await addresses.selectBlankAddressByUserIdBranchId(userId, branch.id);
  const [[replenishTo], [shipTo]] = await Promise.all([
    addresses.selectHospitalReplenishTo(userId, record.hospital.id, blank?.id),
    addresses.selectHospitalShipTo(userId, record.hospital.id, blank?.id),
  ]);
  return { ...(replenishTo && { replenishTo }), ...(shipTo && { shipTo }) };
}

/** The address that stands for "none" in the case's branch. */
async function ofBranch({ userId, branch }: OpenCase): Promise<Partial<Destination>> {
  const blank = await addresses.selectBlankAddressByUserIdBranchId(userId, branch.id);
  return blank ? { replenishTo: blank, shipTo: blank } : {};
}

async function chooseDefaultMethod(openCase: OpenCase): Promise<void> {
  const method = await replenShippingMethods.selectDefault(openCase.userId);
  usageChoices(openCase).method ??= method;
}

/** Fills what Add Items still lacks. A consignment case takes from the hospital's own stock. */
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

/** What is picked from a location comes back to it, unless the user has said otherwise since. */
export async function chooseLocation(openCase: OpenCase, location: StockLocation): Promise<void> {
  if (isSameId(location.id, usageChoices(openCase).location?.id)) return;
  const [[shipTo], [replenishTo], method] = await warehouses.getShipToReplenishTo(location.id);
  const choices = usageChoices(openCase);
  choices.location = location;
  choices.selectItems = { replenishTo: replenishTo ?? noPlace, shipTo: shipTo ?? noPlace };
  choices.method ??= method;
}

/** Where units from the kits or the catalog go, as long as the user says nothing else. */
export async function placesFor(
  openCase: OpenCase,
  source: 'select_from_assigned_kits' | 'select_from_catalog',
): Promise<Partial<Destination>> {
  const [blank] = await Promise.all([ofBranch(openCase), chooseDefaultMethod(openCase)]);
  // A branch without it leaves the places to the user.
  return source === 'select_from_catalog' && blank.shipTo ? ofHospital(openCase) : blank;
}
