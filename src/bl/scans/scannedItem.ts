/** Finds out which item was scanned, for the usage of a case or for a count. */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { searchText } from '../../core/searchText.ts';
import type { CatalogItem } from '../../database/lists/inventoryItem.ts';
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
  /** Empty if the scan contained the exact catalog number, because the catalog entry is then not read. */
  readonly description: string;
  /** True if the number is not in the catalog. The server may refuse the item. */
  readonly isUnknown?: boolean;
  /** Empty if the barcode has no GTIN. */
  readonly gtin: string;
  /** YYMMDD, where day 00 is the last day of the month. Empty if no barcode has a date. */
  readonly expirationDate: string;
}

/** The texts in the scan fields of a page. */
export interface EnteredTexts extends ItemTexts {
  readonly rfid: string;
}

export const noTexts: EnteredTexts = { catalog: '', lot: '', rfid: '' };

/** If the entry was refused, `left` contains the texts that the user can correct. */
export type ScanOutcome =
  | {
      readonly result: 'written';
      readonly item: ScannedItem;
      /** The new total of units of this item and lot in the case or the count. */
      readonly total?: number;
    }
  | { readonly result: 'invalid'; readonly item: Pick<ScannedItem, 'catalog' | 'lotCode'> }
  | { readonly result: 'refused'; readonly errors: readonly NumberedError[]; readonly left?: EnteredTexts };

/**
 * The numbers of the error message for a GTIN that is not in the catalog. `unknownScannedItem` is for units that are
 * added to a case with a hand scanner.
 */
export const unknownItem = 2053;
export const unknownScannedItem = 2022;

const longestCode = 20;

/** Takes the settings of the case's branch, or of the user's own branch. */
export function scanSettings({
  gs1AI2s,
  gs1AI3s,
  useSerialNumberAsLotCode,
}: Pick<CustomerSettings, 'gs1AI2s' | 'gs1AI3s' | 'useSerialNumberAsLotCode'>): ScanSettings {
  return { gs1AI2s, gs1AI3s, useSerialNumberAsLotCode, modification: scannerOptions.parseMethod };
}

/** True if the user does not have to scan a second barcode for the lot. */
export function isWholeItem(text: string, settings: ScanSettings): boolean {
  const scan = readScan(text, settings);
  return scan.kind === 'combined' || ('lot' in scan && scan.lot !== '');
}

/**
 * True if the text in the lot field names another item than the text in the catalog field. Two texts with the same GTIN
 * are on the same label.
 */
async function isOtherItem({ catalog, lot, typed }: ItemTexts, settings: ScanSettings): Promise<boolean> {
  const [first, second] = [readScan(catalog, settings), readScan(lot, settings)];
  if (namesItem(lot, settings)) {
    return !(first.kind === 'GTIN' && second.kind === 'GTIN' && first.gtin === second.gtin && second.lot);
  }
  if (lot === '' || typed?.includes('lot') || isBarcode(lot, settings)) return false;
  const text = withoutSeparators(lot);
  // Only the catalog shows whether "240115" is a lot, a catalog number, or the GS1 form of the catalog number "115".
  if (text === withoutSeparators(catalog) || (await inventoryItem.hasCatalogNumber(text))) return true;
  return second.kind === 'catalog' && inventoryItem.hasCatalogNumber(second.catalog);
}

/**
 * Marks both texts as typed by the user if the first text is a number in the catalog. Otherwise the number "240115"
 * would become "115", because GS1 marks a catalog number with "240".
 */
export async function asPrinted(texts: ItemTexts, settings: ScanSettings): Promise<ItemTexts> {
  const isNumber =
    !isBarcode(texts.catalog, settings) &&
    (await inventoryItem.hasCatalogNumber(withoutSeparators(texts.catalog)));
  return isNumber ? { ...texts, typed: ['catalog', 'lot'] } : texts;
}

interface FoundItem extends Pick<CatalogItem, 'catNum' | 'description'> {
  /** True if the catalog does not contain the number. */
  readonly isUnknown?: boolean;
}

/** Returns the item with the number on a label. Some labels leave out the dashes of the number. */
async function findPrinted(catalog: string): Promise<FoundItem> {
  const isLacking = catalog !== '' && (await inventoryItem.lacksCatalogNumber(catalog));
  const item = isLacking ? await inventoryItem.findWithDashes(catalog) : undefined;
  return item ?? { catNum: catalog, description: '', isUnknown: isLacking };
}

/**
 * Returns undefined if the two texts name different items. Rejects with the error `number` if the GTIN is not in the
 * catalog.
 */
export async function identify(
  scanned: ItemTexts,
  settings: ScanSettings,
  number = unknownScannedItem,
): Promise<ScannedItem | undefined> {
  if (await isOtherItem(scanned, settings)) return undefined;
  const texts = await asPrinted(scanned, settings);
  const { gtin, catalog, lot, expirationDate } = readItem(texts, settings);
  const found: FoundItem | null = gtin
    ? await inventoryItem.findCatalogNumber(gtin)
    : await findPrinted(catalog);
  if (!found) throw new NumberedError(number, message('msgScannedItemNotInDatabase'));
  const { catNum, description, isUnknown = false } = found;
  return { catalog: catNum, lotCode: lot, description, isUnknown, gtin, expirationDate };
}

/** Rejects with a message if the item cannot be identified. */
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

/** Returns the typed item with its description, or undefined if the catalog does not contain its number. */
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
