/** Which item was scanned, for the usage of a case and for counts alike. */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { searchText } from '../../core/searchText.ts';
import {
  type ItemTexts,
  isBarcode,
  namesItem,
  readItem,
  readScan,
  type ScanSettings,
  withoutSeparators,
} from '../../external/barcodes.ts';
import { inventoryItem } from '../lists/inventoryItem.ts';
import type { CustomerSettings } from '../settings/customerSettings.ts';
import { scannerOptions } from './scannerOptions.ts';
import type { Scan } from './scanOrder.ts';

export interface ScannedItem {
  readonly catalog: string;
  readonly lotCode: string;
  /** As the catalog has it; empty where no GTIN leads there. */
  readonly description: string;
  /** The catalog lacks its number, and the server may refuse it. */
  readonly isUnknown?: boolean;
  /** Empty where the barcode has none. */
  readonly gtin: string;
  /** YYMMDD, where day 00 is the last of the month. Empty where no barcode of the item has one. */
  readonly expirationDate: string;
}

/** As the fields of a page hold it. */
export interface EnteredTexts extends ItemTexts {
  readonly rfid: string;
}

export const noTexts: EnteredTexts = { catalog: '', lot: '', rfid: '' };

/** What became of an entry. With a refusal comes what the user can mend; nothing when there is nothing to mend. */
export type ScanOutcome =
  | {
      readonly result: 'written';
      readonly item: ScannedItem;
      /** How many units of that number and lot there are now, where somebody has counted them. */
      readonly total?: number;
    }
  | { readonly result: 'invalid'; readonly item: Pick<ScannedItem, 'catalog' | 'lotCode'> }
  | { readonly result: 'refused'; readonly errors: readonly NumberedError[]; readonly left?: EnteredTexts };

/** The number of the message about a GTIN that the catalog lacks, for all but the hand scanner in a case. */
export const unknownItem = 2053;
/** For the hand scanner in a case. */
export const unknownScannedItem = 2022;

const longestCode = 20;

/** By the settings of a case's branch, or of the user's own. */
export function scanSettings({
  gs1AI2s,
  gs1AI3s,
  useSerialNumberAsLotCode,
}: Pick<CustomerSettings, 'gs1AI2s' | 'gs1AI3s' | 'useSerialNumberAsLotCode'>): ScanSettings {
  return { gs1AI2s, gs1AI3s, useSerialNumberAsLotCode, modification: scannerOptions.parseMethod };
}

/** A scan that lacks the lot waits for the next one. */
export function isWholeItem(text: string, settings: ScanSettings): boolean {
  const scan = readScan(text, settings);
  return scan.kind === 'combined' || ('lot' in scan && scan.lot !== '');
}

/** Its lot, if any, would be taken for that of the first. The same GTIN with its lot is the same label. */
async function isOtherItem({ catalog, lot, typed }: ItemTexts, settings: ScanSettings): Promise<boolean> {
  const [first, second] = [readScan(catalog, settings), readScan(lot, settings)];
  if (namesItem(lot, settings)) {
    return !(first.kind === 'GTIN' && second.kind === 'GTIN' && first.gtin === second.gtin && second.lot);
  }
  if (lot === '' || typed?.includes('lot') || isBarcode(lot, settings)) return false;
  const text = withoutSeparators(lot);
  // Only the catalog tells a plain number from a lot, and "240" and a number from a lot like "240115".
  if (text === withoutSeparators(catalog) || (await inventoryItem.hasCatalogNumber(text))) return true;
  return second.kind === 'catalog' && inventoryItem.hasCatalogNumber(second.catalog);
}

/** Many a number begins like a field of GS1. What the catalog has whole is one, and so is the lot behind it. */
export async function asPrinted(texts: ItemTexts, settings: ScanSettings): Promise<ItemTexts> {
  const isNumber =
    !isBarcode(texts.catalog, settings) &&
    (await inventoryItem.hasCatalogNumber(withoutSeparators(texts.catalog)));
  return isNumber ? { ...texts, typed: ['catalog', 'lot'] } : texts;
}

/** Nothing when the second text names another item. Rejects with that number when the catalog lacks the GTIN. */
export async function identify(
  scanned: ItemTexts,
  settings: ScanSettings,
  number = unknownScannedItem,
): Promise<ScannedItem | undefined> {
  if (await isOtherItem(scanned, settings)) return undefined;
  const texts = await asPrinted(scanned, settings);
  const { gtin, catalog, lot, expirationDate } = readItem(texts, settings);
  const isLacking = !gtin && catalog !== '' && (await inventoryItem.lacksCatalogNumber(catalog));
  const found = gtin
    ? await inventoryItem.findCatalogNumber(gtin)
    : isLacking && (await inventoryItem.findWithDashes(catalog));
  if (gtin && !found) throw new NumberedError(number, message('msgScannedItemNotInDatabase'));
  const { catNum, description } = found || { catNum: catalog, description: '' };
  return { catalog: catNum, lotCode: lot, description, isUnknown: isLacking && !found, gtin, expirationDate };
}

/** What one scan says by itself. Rejects with the reason when its number cannot be used. */
export async function readOne(text: string, settings: ScanSettings, number?: number): Promise<Scan> {
  const scan = readScan(text, settings);
  if (scan.kind === 'unreadable') {
    throw new NumberedError(undefined, message('msgUnreadableBarcode', scan.gtin));
  }
  if (scan.kind === 'lot') return { kind: 'lot', text, name: scan.lot.toUpperCase() };
  if (!isBarcode(text, settings)) {
    const isNumber = await isOtherItem({ catalog: '', lot: text }, settings);
    return { kind: isNumber ? 'number' : 'text', text, name: withoutSeparators(text).toUpperCase() };
  }
  const { catalog = text, lotCode } = (await identify({ catalog: text, lot: '' }, settings, number)) ?? {};
  const kind = isWholeItem(text, settings) ? 'item' : 'number';
  return { kind, text, name: catalog.toUpperCase(), lot: lotCode?.toUpperCase() };
}

/** The typed item with its description; nothing when the catalog has no such number. */
export async function findInCatalog(item: ScannedItem): Promise<ScannedItem | undefined> {
  const read = (text: string) => searchText(text).toUpperCase();
  // Longer numbers that begin like it can stand before it.
  const alike = (item.catalog && (await inventoryItem.getPage(item.catalog, '', 0, 100))) || [];
  const found = alike.find(({ catNum }) => read(catNum) === read(item.catalog));
  return found && { ...item, description: found.description };
}

/** "|" would shift the fields of the line in which an item is sent. */
export const canBeSent = ({ catalog, lotCode }: Pick<ScannedItem, 'catalog' | 'lotCode'>): boolean =>
  !`${catalog}${lotCode}`.includes('|');

export const isValidItem = (item: Pick<ScannedItem, 'catalog' | 'lotCode'>): boolean =>
  canBeSent(item) &&
  item.catalog !== '' &&
  item.catalog.length <= longestCode &&
  item.lotCode.length <= longestCode;
