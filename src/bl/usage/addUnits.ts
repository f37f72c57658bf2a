/** Stores picked or scanned items as used units of the open case. */
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { isSameRFID } from '../../core/text.ts';
import { warehouses } from '../../database/lists/warehouses.ts';
import { usage as table } from '../../database/usage/usage.ts';
import type { OpenCase } from '../case/openCase.ts';
import { insertUsage, newPrices, type UsageEntry } from './usage.ts';
import { type Destination, usageChoices } from './usageChoices.ts';

interface UsedItem {
  readonly catalog: string;
  readonly lotCode: string;
  readonly currencyCode: string;
  /** The number of the RFID tag in decimal digits, or an empty text. */
  readonly rfid: string;
  /** Set if the item was picked from an assigned kit. */
  readonly kitItemId?: number;
}

/**
 * Throws if another unit of the case has the same RFID tag, because a tag belongs to one unit. `others`: units that
 * will be stored together with the new unit.
 */
export async function requireNewTag(
  { userId, id }: OpenCase,
  rfid: string,
  others: readonly UsageEntry[] = [],
): Promise<void> {
  const tags = await table.selectRFIDsByUserIdCaseId(userId, id);
  if ([...tags, ...others].some((unit) => isSameRFID(unit.rfid, rfid))) {
    throw new NumberedError(2033, message('msgRFIDExistsInUsages', rfid));
  }
}

export async function toUnits(
  openCase: OpenCase,
  item: UsedItem,
  places: Destination,
  quantity: number,
): Promise<UsageEntry[]> {
  const { replenishTo, shipTo } = places;
  const warehouse = await warehouses.selectByAddresses(openCase.userId, replenishTo.id, shipTo.id);
  const warehouseId = warehouse?.id ?? null;
  const unit = {
    ...item,
    ...newPrices,
    catalog: item.catalog.toUpperCase(),
    lotCode: item.lotCode.toUpperCase(),
    kitItemId: item.kitItemId ?? '',
    usageTypeId: item.kitItemId === undefined ? 0 : 1,
    quantity: 1,
    externalQuantity: 1,
    inventoryLoc: replenishTo.id,
    externalInventoryLoc: replenishTo.id,
    shipTo: shipTo.id,
    warehouseId,
    externalWarehouseId: warehouseId,
    replShipMethod: usageChoices(openCase).method?.id ?? 0,
    total: null,
    notes: '',
    description: '',
  };
  return Array<UsageEntry>(quantity).fill(unit);
}

/** Stores all units or none. Rejects with a `NumberedError`. */
export function addUnits(
  openCase: OpenCase,
  item: UsedItem,
  places: Destination,
  quantity = 1,
): Promise<void> {
  return failingWith([1058, 'msgErrorUsageNotSaved'], async () => {
    if (item.rfid) await requireNewTag(openCase, item.rfid);
    await insertUsage(openCase, ...(await toUnits(openCase, item, places, quantity)));
  });
}
