/** Finds the item of a scanned RFID tag in the case's kits, or else in the stock of the chosen location. */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import { warehouseInventory } from '../../database/lists/warehouseInventory.ts';
import { warehouses } from '../../database/lists/warehouses.ts';
import type { OpenCase } from '../case/openCase.ts';
import { isOtherCode } from '../case/rfidCheck.ts';
import type { Destination } from './usageChoices.ts';

interface EnteredItem {
  readonly catalog: string;
  readonly lotCode: string;
}

interface TaggedItem {
  readonly catNum: string | null;
  readonly lotCode: string | null;
}

async function findTaggedItem(
  { userId, id }: OpenCase,
  rfid: string,
  { replenishTo, shipTo }: Destination,
): Promise<TaggedItem | undefined> {
  const [kitItem] = await KitItems.selectByCaseIdRFID(userId, id, rfid);
  if (kitItem) return kitItem;
  const warehouse = await warehouses.selectByAddresses(userId, replenishTo.id, shipTo.id);
  if (!warehouse) return undefined;
  const [stock] = await warehouseInventory.selectInventoryByRFID(userId, warehouse.id, rfid);
  return stock;
}

interface Completed {
  readonly item: EnteredItem;
  /** Errors for entered texts that differ from the item of the tag. */
  readonly mismatches: readonly NumberedError[];
}

/** Adds the catalog number or the lot of the tag, if the user has not entered them. */
export async function validateRFIDLocal(
  openCase: OpenCase,
  rfid: string,
  { catalog, lotCode }: EnteredItem,
  places: Destination,
): Promise<Completed> {
  const tagged = await findTaggedItem(openCase, rfid, places);
  if (!tagged) return { item: { catalog, lotCode }, mismatches: [] };
  const known = { catalog: tagged.catNum ?? '', lotCode: tagged.lotCode ?? '' };
  const mismatch = (number: number, key: string, entered: string) =>
    new NumberedError(number, message(key, rfid, entered.toUpperCase()));
  return {
    item: { catalog: catalog || known.catalog, lotCode: lotCode || known.lotCode },
    mismatches: [
      ...(isOtherCode(catalog, known.catalog) ? [mismatch(2030, 'msgRFIDCatalogMismatch', catalog)] : []),
      ...(isOtherCode(lotCode, known.lotCode) ? [mismatch(2031, 'msgRFIDLotCodeMismatch', lotCode)] : []),
    ],
  };
}
