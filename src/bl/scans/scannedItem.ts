/** Identifies scanned items, for the usage of cases and for counts. */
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
  /** The catalog's description. Empty if the item was not found there by its GTIN. */
  readonly description: string;
  /** True if the catalog does not contain the number. The server may refuse the item. */
  readonly isUnknown?: boolean;
  /** Empty if the barcode has none. */
  readonly gtin: string;
  /** YYMMDD, where day 00 is the last day of the month. Empty if no barcode of the item has a date. */
  readonly expirationDate: string;
}

/** The texts in the fields of a page. */
export interface EnteredTexts extends ItemTexts {
  readonly rfid: string;
}

export const noTexts: EnteredTexts = { catalog: '', lot: '', rfid: '' };

/** The result of an entry. For a refused one, `left` is what the user can correct, if anything. */
export type ScanOutcome =
  | {
      readonly result: 'written';
      readonly item: ScannedItem;
      /** In a count: how many units with this number and lot have been counted. */
      readonly total?: number;
    }
  | { readonly result: 'invalid'; readonly item: Pick<ScannedItem, 'catalog' | 'lotCode'> }
  | { readonly result: 'refused'; readonly errors: readonly NumberedError[]; readonly left?: EnteredTexts };

/** The error number for a GTIN that is not in the catalog, except for the hand scanner in a case. */
export const unknownItem = 2053;
/** The error number for a GTIN that is not in the catalog, for the hand scanner in a case. */
export const unknownScannedItem = 2022;

const longestCode = 20;

/** Takes the settings of a case's branch, or of the user's own branch. */
export function scanSettings({
  gs1AI2s,
  gs1AI3s,
  useSerialNumberAsLotCode,
}: Pick<CustomerSettings, 'gs1AI2s' | 'gs1AI3s' | 'useSerialNumberAsLotCode'>): ScanSettings {
  return { gs1AI2s, gs1AI3s, useSerialNumberAsLotCode, modification: scannerOptions.parseMethod };
}

/** True if the scan is complete. A scan without its lot waits for the next scan. */
export function isWholeItem(text: string, settings: ScanSettings): boolean {
  const scan = readScan(text, settings);
  return scan.kind === 'combined' || ('lot' in scan && scan.lot !== '');
}

/**
 * True if the second text names another item. Its lot would otherwise be entered for the first item. The same GTIN with
 * a lot is on the same label.
 */
async function isOtherItem({ catalog, lot, typed }: ItemTexts, settings: ScanSettings): Promise<boolean> {
  const [first, second] = [readScan(catalog, settings), readScan(lot, settings)];
  if (namesItem(lot, settings)) {
    return !(first.kind === 'GTIN' && second.kind === 'GTIN' && first.gtin === second.gtin && second.lot);
  }
  if (lot === '' || typed?.includes('lot') || isBarcode(lot, settings)) return false;
  const text = withoutSeparators(lot);
  // Only the catalog shows whether a text is a number or a lot. "240115" can also be the number 115 in GS1 field 240.
  if (text === withoutSeparators(catalog) || (await inventoryItem.hasCatalogNumber(text))) return true;
  return second.kind === 'catalog' && inventoryItem.hasCatalogNumber(second.catalog);
}

/**
 * Marks both texts as typed if the catalog contains the whole number, so that they are not read as GS1. Many numbers
 * begin with the digits of a GS1 field.
 */
export async function asPrinted(texts: ItemTexts, settings: ScanSettings): Promise<ItemTexts> {
  const isNumber =
    !isBarcode(texts.catalog, settings) &&
    (await inventoryItem.hasCatalogNumber(withoutSeparators(texts.catalog)));
  return isNumber ? { ...texts, typed: ['catalog', 'lot'] } : texts;
}

/** Returns undefined if the second text names another item. Rejects with error `number` for an unknown GTIN. */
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

/** Reads a single scan. Rejects with the reason if its number cannot be used. */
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

/** Returns the typed item with its description, or undefined if its number is not in the catalog. */
export async function findInCatalog(item: ScannedItem): Promise<ScannedItem | undefined> {
  const read = (text: string) => searchText(text).toUpperCase();
  // Read many rows, because longer numbers with the same beginning can come first.
  const alike = (item.catalog && (await inventoryItem.getPage(item.catalog, '', 0, 100))) || [];
  const found = alike.find(({ catNum }) => read(catNum) === read(item.catalog));
  return found && { ...item, description: found.description };
}

/** False if a text contains "|", which separates the fields of an item when it is sent. */
export const canBeSent = ({ catalog, lotCode }: Pick<ScannedItem, 'catalog' | 'lotCode'>): boolean =>
  !`${catalog}${lotCode}`.includes('|');

export const isValidItem = (item: Pick<ScannedItem, 'catalog' | 'lotCode'>): boolean =>
  canBeSent(item) &&
  item.catalog !== '' &&
  item.catalog.length <= longestCode &&
  item.lotCode.length <= longestCode;
