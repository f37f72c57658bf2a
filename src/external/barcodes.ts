/** What scanned or typed barcodes say of an item: GS1 where the branch accepts it, HIBC, or a plain text. */
import { groupSeparator } from '../core/inputFilters.ts';
import {
  findGTIN,
  type Gs1Elements,
  type Gs1Lists,
  hasGS1Sign,
  hasOtherSign,
  isGS1Off,
  splitGS1,
  symbologySign,
} from './gs1.ts';
import {
  isCombined,
  isItemBarcode,
  isLotBarcode,
  type Modification,
  parseBarCode,
  parseCombined,
} from './hibc.ts';

/** The lists and the switch are those of the case's branch, the parse method is the user's choice. */
export interface ScanSettings extends Gs1Lists {
  readonly useSerialNumberAsLotCode: boolean;
  readonly modification: Modification;
}

/** One scan. Lot and expiry date (YYMMDD) are empty where the barcode has none. */
type Scan =
  /** The catalog number is still to be looked up. */
  | { readonly kind: 'GTIN'; readonly gtin: string; readonly lot: string; readonly expirationDate: string }
  | {
      readonly kind: 'catalog';
      readonly catalog: string;
      readonly lot: string;
      readonly expirationDate: string;
    }
  /** The whole item in one HIBC barcode: no second scan follows, even if it has no lot. */
  | { readonly kind: 'combined'; readonly catalog: string; readonly lot: string }
  /** The second barcode of an item. */
  | { readonly kind: 'lot'; readonly lot: string; readonly expirationDate: string }
  /** An item with a field that the branch does not accept. It has to be typed. */
  | { readonly kind: 'unreadable'; readonly gtin: string }
  /** Any other GS1 barcode, such as one with a date or a quantity alone. */
  | { readonly kind: 'other'; readonly expirationDate: string }
  /** A number or a lot, as it stands on the label. Only its place tells which. */
  | { readonly kind: 'text' };

/** What stands in the fields for number and lot, or what was scanned first and second. */
export interface ItemTexts {
  readonly catalog: string;
  readonly lot: string;
  /** The texts that nobody scanned. A number can begin with "240", a lot with "10" or "21", as a field of GS1 does. */
  readonly typed?: readonly ('catalog' | 'lot')[];
}

/** The GTIN is empty where the catalog number is known, and the other way round. */
interface ReadItem {
  readonly gtin: string;
  readonly catalog: string;
  readonly lot: string;
  readonly expirationDate: string;
}

const isHIBC = (text: string) => isItemBarcode(text) || isLotBarcode(text) || isCombined(text);

/** Blanks at the end of an HIBC barcode stay: its check character can be one, and is taken off by its place. */
function withoutMargins(text: string): string {
  const plain = text.trim();
  return isHIBC(plain) ? text.trimStart().replace(/[^\S ]+$/, '') : plain;
}

/** Some scanners say first which kind of barcode it is: "]C1", "]d2". */
const withoutSymbology = (text: string) => withoutMargins(text.trimStart().replace(symbologySign, ''));

/** For what is not GS1: a control character must not get into a stored number. */
export const withoutSeparators = (text: string) => withoutSymbology(text.replaceAll(groupSeparator, ''));

/** With a GTIN or more than one field: no number or lot looks like that by chance. The field 22 is also read as two others. */
const isManyFields = (elements: Gs1Elements) =>
  elements.has('01') || elements.size > (elements.has('22') ? 3 : 1);

/** Some makers print GS1 in barcodes that do not say so. */
function readGS1(text: string, settings: ScanSettings): Gs1Elements | undefined {
  const elements = splitGS1(withoutSymbology(text), settings);
  return elements && hasOtherSign(text) && !isManyFields(elements) ? undefined : elements;
}

const gtinOf = (text: string, settings: ScanSettings) => findGTIN(withoutSymbology(text), settings);

function lotOf(elements: Gs1Elements | undefined, { useSerialNumberAsLotCode }: ScanSettings): string {
  return (useSerialNumberAsLotCode && elements?.get('21')) || elements?.get('10') || '';
}

/** The barcode says so, or looks like nothing else. */
function isSurelyGS1(text: string, settings: ScanSettings): boolean {
  // Also with a field that the branch does not accept, such as a quantity: its digits are no number and no lot.
  if (hasGS1Sign(text)) return !isGS1Off(settings);
  if (gtinOf(text, settings)) return true;
  const elements = readGS1(text, settings);
  return elements !== undefined && isManyFields(elements);
}

export type BarcodeKind = 'GS1' | 'HIBC' | 'plain';

export const kindOf = (text: string, settings: ScanSettings): BarcodeKind =>
  isHIBC(withoutSeparators(text)) ? 'HIBC' : isSurelyGS1(text, settings) ? 'GS1' : 'plain';

/** No text that somebody types, or that a barcode holds as it stands on the label. */
export const isBarcode = (text: string, settings: ScanSettings): boolean =>
  kindOf(text, settings) !== 'plain';

export function readScan(text: string, settings: ScanSettings): Scan {
  const elements = readGS1(text, settings);
  const expirationDate = elements?.get('17') ?? '';
  const gtin = gtinOf(text, settings);
  if (gtin && !elements) return { kind: 'unreadable', gtin };
  if (gtin) return { kind: 'GTIN', gtin, lot: lotOf(elements, settings), expirationDate };
  const [catalog, lot] = parseAllBarcodes(text, '', settings);
  if (elements?.has('240')) return { kind: 'catalog', catalog, lot, expirationDate };
  const plain = withoutSeparators(text);
  if (isCombined(plain)) return { kind: 'combined', catalog, lot };
  if (isItemBarcode(plain)) return { kind: 'catalog', catalog, lot, expirationDate };
  if (!isBarcode(text, settings)) return { kind: 'text' };
  const ownLot = readLot(text, settings);
  return ownLot ? { kind: 'lot', lot: ownLot, expirationDate } : { kind: 'other', expirationDate };
}

/** The lot in a scan that follows the GTIN of its item. */
export function readLot(text: string, settings: ScanSettings): string {
  const lot = lotOf(readGS1(text, settings), settings);
  if (lot || isSurelyGS1(text, settings)) return lot;
  return parseBarCode(withoutSeparators(text), settings.modification);
}

/**
 * The item in the texts of a catalog field and a lot field, both scanned. Not for a catalog number that comes from the
 * catalog: one that begins with the digits of a GS1 field would lose them.
 */
export function parseAllBarcodes(
  catalogText: string,
  lotText: string,
  settings: ScanSettings,
): [catalog: string, lot: string] {
  const isPlain = [catalogText, lotText].some((text) => hasOtherSign(text) && !readGS1(text, settings));
  const texts = `${withoutSymbology(catalogText)}\n${withoutSymbology(lotText)}`;
  const elements = isPlain ? undefined : splitGS1(texts, settings);
  const gs1Catalog = elements?.get('240');
  if (gs1Catalog) return [gs1Catalog, elements?.get('10') ?? ''];
  const catalog = withoutSeparators(catalogText);
  const { modification } = settings;
  if (isCombined(catalog)) return parseCombined(catalog, modification);
  return [parseBarCode(catalog, modification), parseBarCode(withoutSeparators(lotText), modification)];
}

/** YYMMDD, where day 00 is the last of the month. */
function isDate(text: string): boolean {
  const [year = 0, month = 0, day = 0] = (text.match(/\d\d/g) ?? []).map(Number);
  return month > 0 && month < 13 && day <= new Date(Date.UTC(2000 + year, month, 0)).getUTCDate();
}

/** Then it was misread: a blurred barcode can pass for another one. */
export function hasImpossibleDate(text: string, settings: ScanSettings): boolean {
  const elements = readGS1(text, settings);
  return ['11', '17'].some((field) => !isDate(elements?.get(field) ?? '000100'));
}

const expirationOf = (scan: Scan) => ('expirationDate' in scan ? scan.expirationDate : '');

/** Whether a scan says which item it is, so that it cannot be the lot of the one before. A lot can be "240115". */
export function namesItem(text: string, settings: ScanSettings): boolean {
  const { kind } = readScan(text, settings);
  return isBarcode(text, settings) && kind !== 'lot' && kind !== 'other';
}

/** A GS1 barcode with a catalog number and no GTIN. It may be all that the label says of the item. */
export const isMakersNumber = (text: string, settings: ScanSettings): boolean =>
  isSurelyGS1(text, settings) && readScan(text, settings).kind === 'catalog';

/** What tells one label from another. A GTIN also stands in for the catalog number, which may be in another barcode. */
function saidBy(text: string, settings: ScanSettings): ReadonlyMap<string, unknown> {
  const elements = isSurelyGS1(text, settings) ? readGS1(text, settings) : undefined;
  const gtin = gtinOf(text, settings);
  const maker = isHIBC(withoutSeparators(text)) ? readScan(text, settings) : {};
  const said = {
    gtin,
    number: gtin ? '' : elements?.get('240'),
    lot: elements?.get('10'),
    serial: elements?.get('21'),
    // The two kinds of barcodes can write the same in different ways.
    hibcNumber: 'catalog' in maker && maker.catalog,
    hibcLot: 'lot' in maker && maker.lot,
  };
  return new Map(Object.entries(said).filter(([, value]) => value));
}

/** What a barcode tells its label by. Equal labels have barcodes with equal fields. */
export const fieldsOf = (text: string, settings: ScanSettings): string =>
  [...saidBy(text, settings).keys()].join();

/** Whether the branch takes the serial number in the second barcode for the lot, although the first has a lot too. */
export function hasBetterLot(one: string, other: string, settings: ScanSettings): boolean {
  const said = saidBy(one, settings);
  const isByLot = said.has('lot') && !said.has('serial');
  return settings.useSerialNumberAsLotCode && isByLot && saidBy(other, settings).has('serial');
}

/** Whether two barcodes cannot be of one item: they differ in what both of them say. */
export function areOfTwoItems(one: string, other: string, settings: ScanSettings): boolean {
  const said = saidBy(other, settings);
  return [...saidBy(one, settings)].some(([field, value]) => (said.get(field) ?? value) !== value);
}

export function readItem({ catalog, lot: second, typed = [] }: ItemTexts, settings: ScanSettings): ReadItem {
  const first = readScan(catalog, settings);
  // Who prints the GTIN in a barcode that does not say that it is GS1 prints the lot in such a one too.
  const lot = hasOtherSign(catalog) && gtinOf(catalog, settings) ? withoutSymbology(second) : second;
  const expirationDate = expirationOf(readScan(lot, settings)) || expirationOf(first);
  const isTypedLot = typed.includes('lot');
  const isBehindGS1 = isSurelyGS1(catalog, settings) && !isTypedLot;
  // Only behind a GS1 barcode, or as one itself, is a lot like "1021" taken apart.
  const isSure = isBarcode(lot, settings) || isBehindGS1;
  const ownLot = isSure ? readLot(lot, settings) : withoutSeparators(lot);
  if (first.kind === 'GTIN')
    return { gtin: first.gtin, catalog: '', lot: ownLot || first.lot, expirationDate };
  if (first.kind === 'unreadable') return { gtin: '', catalog: '', lot: ownLot, expirationDate };
  if (hasGS1Sign(catalog) && (first.kind === 'lot' || first.kind === 'other')) {
    return { gtin: '', catalog: '', lot: ownLot || readLot(catalog, settings), expirationDate };
  }
  if (typed.includes('catalog') && !isBarcode(catalog, settings)) {
    return { gtin: '', catalog: withoutSeparators(catalog), lot: ownLot, expirationDate };
  }
  const isAlone = isSure || isTypedLot;
  const [number, parsed] = parseAllBarcodes(catalog, isAlone ? '' : lot, settings);
  const isRead = !isAlone || first.kind === 'combined';
  return { gtin: '', catalog: number, lot: isRead ? parsed : ownLot || parsed, expirationDate };
}
