/** What scanned or typed barcodes say of an item: GS1 where the branch accepts it, HIBC, or a plain text. */
import { groupSeparator } from '../core/inputFilters.ts';
import { type Gs1Elements, type Gs1Lists, splitGS1 } from './gs1.ts';
import { isCombined, isItemBarcode, type Modification, parseBarCode, parseCombined } from './hibc.ts';

/** The lists and the switch are those of the case's branch, the parse method is the user's choice. */
export interface ScanSettings extends Gs1Lists {
  readonly useSerialNumberAsLotCode: boolean;
  readonly modification: Modification;
}

/** The first scan of an item. Lot and expiry date (YYMMDD) are empty where the barcode has none. */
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
  /** It means something only together with the second: `parseAllBarcodes` reads the two. */
  | { readonly kind: 'text' };

function lotOf(elements: Gs1Elements | undefined, { useSerialNumberAsLotCode }: ScanSettings): string {
  return (useSerialNumberAsLotCode && elements?.get('21')) || elements?.get('10') || '';
}

export function readScan(text: string, settings: ScanSettings): Scan {
  const elements = splitGS1(text, settings);
  const expirationDate = elements?.get('17') ?? '';
  const gtin = elements?.get('01');
  if (gtin) return { kind: 'GTIN', gtin, lot: lotOf(elements, settings), expirationDate };
  const [catalog, lot] = parseAllBarcodes(text, '', settings);
  if (elements?.has('240')) return { kind: 'catalog', catalog, lot, expirationDate };
  return isCombined(text) ? { kind: 'combined', catalog, lot } : { kind: 'text' };
}

/** For what is not GS1: a control character must not get into a stored number. */
const withoutSeparators = (text: string) => text.replaceAll(groupSeparator, '').trim();

/** The lot in a scan that follows the GTIN of its item. */
export function readLot(text: string, settings: ScanSettings): string {
  const lot = lotOf(splitGS1(text, settings), settings);
  return lot || parseBarCode(withoutSeparators(text), settings.modification);
}

/**
 * The item in the texts of a catalog field and a lot field, scanned or typed. Not for a catalog number that comes from
 * the catalog: one that begins with the digits of a GS1 field would lose them.
 */
export function parseAllBarcodes(
  catalogText: string,
  lotText: string,
  settings: ScanSettings,
): [catalog: string, lot: string] {
  const elements = splitGS1(`${catalogText.trim()}\n${lotText.trim()}`, settings);
  const gs1Catalog = elements?.get('240');
  if (gs1Catalog) return [gs1Catalog, elements?.get('10') ?? ''];
  const catalog = withoutSeparators(catalogText);
  if (isCombined(catalog)) return parseCombined(catalog);
  const { modification } = settings;
  return [parseBarCode(catalog, modification), parseBarCode(withoutSeparators(lotText), modification)];
}

/** Whether a scan says which item it is, so that it cannot be the lot of the one before. */
export function namesItem(text: string, settings: ScanSettings): boolean {
  return readScan(text, settings).kind === 'GTIN' || isItemBarcode(withoutSeparators(text));
}
