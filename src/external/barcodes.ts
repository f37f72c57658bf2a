/**
 * Reads the catalog number, the lot and the expiry date of an item from scanned or typed texts. A text can be an HIBC
 * barcode, a plain text such as "VPK-F03", or, if the branch accepts GS1, a GS1 barcode.
 */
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

/** The user chooses `modification`. The other settings come from the branch. */
export interface ScanSettings extends Gs1Lists {
  readonly useSerialNumberAsLotCode: boolean;
  readonly modification: Modification;
}

/** The content of one barcode. Missing values are empty texts. `expirationDate` has the form YYMMDD. */
type Scan =
  /** The catalog number of the item must be looked up by the GTIN. */
  | { readonly kind: 'GTIN'; readonly gtin: string; readonly lot: string; readonly expirationDate: string }
  | {
      readonly kind: 'catalog';
      readonly catalog: string;
      readonly lot: string;
      readonly expirationDate: string;
    }
  /** An HIBC barcode with the catalog number and the lot. The user scans no second barcode, even if `lot` is empty. */
  | { readonly kind: 'combined'; readonly catalog: string; readonly lot: string }
  /** The second barcode of a label, which contains the lot but not the item. */
  | { readonly kind: 'lot'; readonly lot: string; readonly expirationDate: string }
  /** A barcode with a GTIN, and a field that is unreadable or switched off. The user must type this item. */
  | { readonly kind: 'unreadable'; readonly gtin: string }
  /** Any other GS1 barcode, for example with only an expiry date. */
  | { readonly kind: 'other'; readonly expirationDate: string }
  /** A plain text. Only its position on the label shows whether it is a catalog number or a lot. */
  | { readonly kind: 'text' };

/** The texts in the fields for the catalog number and the lot, or an item's first and second scan. */
export interface ItemTexts {
  readonly catalog: string;
  readonly lot: string;
  /**
   * The fields whose text was typed. A typed lot "1021" is kept. A scanned "1021" can be the lot "21", which GS1 marks
   * with "10".
   */
  readonly typed?: readonly ('catalog' | 'lot')[];
}

/** The item has either a GTIN or a catalog number. Both are empty if the texts name no item. */
interface ReadItem {
  readonly gtin: string;
  readonly catalog: string;
  readonly lot: string;
  readonly expirationDate: string;
}

const isHIBC = (text: string) => isItemBarcode(text) || isLotBarcode(text) || isCombined(text);

/** Removes blanks around a text, except the last character of an HIBC barcode, which can be a blank. */
function withoutMargins(text: string): string {
  const plain = text.trim();
  return isHIBC(plain) ? text.trimStart().replace(/[^\S ]+$/, '') : plain;
}

/** Removes a sign such as "]C1", which some scanners type before the text. */
const withoutSymbology = (text: string) => withoutMargins(text.trimStart().replace(symbologySign, ''));

/** Removes the separators of GS1 fields. They must not be stored in a catalog number or a lot. */
export const withoutSeparators = (text: string) => withoutSymbology(text.replaceAll(groupSeparator, ''));

/**
 * True for a GTIN or several GS1 fields, which no catalog number or lot contains by chance. Field 22 counts as three,
 * because its content is also stored as fields 17 and 10.
 */
const isManyFields = (elements: Gs1Elements) =>
  elements.has('01') || elements.size > (elements.has('22') ? 3 : 1);

/**
 * Returns undefined if the text is not GS1. Some makers print GS1 texts in barcodes of another type, for which scanners
 * type a sign such as "]C0". Such a text is accepted only if it contains a GTIN or several fields.
 */
function readGS1(text: string, settings: ScanSettings): Gs1Elements | undefined {
  const elements = splitGS1(withoutSymbology(text), settings);
  return elements && hasOtherSign(text) && !isManyFields(elements) ? undefined : elements;
}

const gtinOf = (text: string, settings: ScanSettings) => findGTIN(withoutSymbology(text), settings);

function lotOf(elements: Gs1Elements | undefined, { useSerialNumberAsLotCode }: ScanSettings): string {
  return (useSerialNumberAsLotCode && elements?.get('21')) || elements?.get('10') || '';
}

/** True if the barcode is marked as GS1, or if its text cannot be anything else. */
function isSurelyGS1(text: string, settings: ScanSettings): boolean {
  // A text marked as GS1 is not plain, even with only one field. Otherwise, a quantity would be read as a lot.
  if (hasGS1Sign(text)) return !isGS1Off(settings);
  if (gtinOf(text, settings)) return true;
  const elements = readGS1(text, settings);
  return elements !== undefined && isManyFields(elements);
}

export type BarcodeKind = 'GS1' | 'HIBC' | 'plain';

export const kindOf = (text: string, settings: ScanSettings): BarcodeKind =>
  isHIBC(withoutSeparators(text)) ? 'HIBC' : isSurelyGS1(text, settings) ? 'GS1' : 'plain';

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

/** Returns the lot from the second barcode of an item. A plain text is the lot itself. */
export function readLot(text: string, settings: ScanSettings): string {
  const lot = lotOf(readGS1(text, settings), settings);
  if (lot || isSurelyGS1(text, settings)) return lot;
  return parseBarCode(withoutSeparators(text), settings.modification);
}

/**
 * Returns the catalog number and the lot from two scanned texts. Do not pass a number from the catalog: "240115" would
 * become "115", because GS1 marks a catalog number with "240".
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

/** True for a date in the form YYMMDD. Day 00 means the last day of the month. */
function isDate(text: string): boolean {
  const [year = 0, month = 0, day = 0] = (text.match(/\d\d/g) ?? []).map(Number);
  return month > 0 && month < 13 && day <= new Date(Date.UTC(2000 + year, month, 0)).getUTCDate();
}

/** True if a date in the barcode does not exist. The camera has then misread a blurred barcode. */
export function hasImpossibleDate(text: string, settings: ScanSettings): boolean {
  const elements = readGS1(text, settings);
  return ['11', '17'].some((field) => !isDate(elements?.get(field) ?? '000100'));
}

const expirationOf = (scan: Scan) => ('expirationDate' in scan ? scan.expirationDate : '');

/** True if the barcode names an item. Plain texts do not count, because they can be lots. */
export function namesItem(text: string, settings: ScanSettings): boolean {
  const { kind } = readScan(text, settings);
  return isBarcode(text, settings) && kind !== 'lot' && kind !== 'other';
}

/** True for a GS1 barcode with a catalog number and no GTIN. Some labels have no other barcode. */
export const isMakersNumber = (text: string, settings: ScanSettings): boolean =>
  isSurelyGS1(text, settings) && readScan(text, settings).kind === 'catalog';

/**
 * Returns the fields by which labels are compared. `number` is empty if there is a GTIN, because `splitGS1` can have
 * copied the GTIN into field 240.
 */
function saidBy(text: string, settings: ScanSettings): ReadonlyMap<string, unknown> {
  const elements = isSurelyGS1(text, settings) ? readGS1(text, settings) : undefined;
  const gtin = gtinOf(text, settings);
  const maker = isHIBC(withoutSeparators(text)) ? readScan(text, settings) : {};
  const said = {
    gtin,
    number: gtin ? '' : elements?.get('240'),
    lot: elements?.get('10'),
    serial: elements?.get('21'),
    // HIBC and GS1 can write a number differently, for example without dashes, so HIBC has its own fields.
    hibcNumber: 'catalog' in maker && maker.catalog,
    hibcLot: 'lot' in maker && maker.lot,
  };
  return new Map(Object.entries(said).filter(([, value]) => value));
}

/** Returns the names of the fields in a barcode, such as "gtin,lot". Barcodes of equal labels have equal fields. */
export const fieldsOf = (text: string, settings: ScanSettings): string =>
  [...saidBy(text, settings).keys()].join();

/** True if the branch uses serial numbers as lots, and only the barcode `other` contains the serial number. */
export function hasBetterLot(one: string, other: string, settings: ScanSettings): boolean {
  const said = saidBy(one, settings);
  const isByLot = said.has('lot') && !said.has('serial');
  return settings.useSerialNumberAsLotCode && isByLot && saidBy(other, settings).has('serial');
}

/** True if the same field has different values, so that the barcodes cannot be on the same label. */
export function areOfTwoItems(one: string, other: string, settings: ScanSettings): boolean {
  const said = saidBy(other, settings);
  return [...saidBy(one, settings)].some(([field, value]) => (said.get(field) ?? value) !== value);
}

export function readItem({ catalog, lot: second, typed = [] }: ItemTexts, settings: ScanSettings): ReadItem {
  const first = readScan(catalog, settings);
  // If a GS1 text with a GTIN begins with the sign of another barcode type, such as "]C0", remove this sign from the
  // text with the lot. Otherwise, the lot would not be read as GS1.
  const lot = hasOtherSign(catalog) && gtinOf(catalog, settings) ? withoutSymbology(second) : second;
  const expirationDate = expirationOf(readScan(lot, settings)) || expirationOf(first);
  const isTypedLot = typed.includes('lot');
  const isBehindGS1 = isSurelyGS1(catalog, settings) && !isTypedLot;
  // After a GS1 barcode, the scanned text "1021" is the lot "21". Otherwise, "1021" is the lot.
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
