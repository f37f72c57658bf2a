/**
 * Finds the items in a picture of the live camera or of a sticker sheet. A label has one barcode with the number and
 * the lot, or one for the number and another below it for the lot. "Below" refers to the direction in which the
 * barcodes are read, so a sheet can also lie upside down.
 *
 * If the app reads a label wrongly, add the label to `test/labels.ts`.
 */
import dayjs from 'dayjs';
import { readDate } from '../../core/dates.ts';
import { groupSeparator } from '../../core/inputFilters.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { readRFID } from '../../core/text.ts';
import {
  type BarcodeKind,
  hasBetterLot,
  hasImpossibleDate,
  isBarcode,
  kindOf,
  readLot,
  readScan,
  type ScanSettings,
  withoutSeparators,
} from '../../external/barcodes.ts';
import { hasCheckDigit, withGS1Sign, withOtherSign } from '../../external/gs1.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { gapBetween, lengthOf, type Point } from '../../external/reader/places.ts';
import { inventoryItem } from '../lists/inventoryItem.ts';
import { type Grouping, type Label, type ReadCode, type Reading, toLabels } from './doubles.ts';
import { type EnteredTexts, identify, isWholeItem, noTexts, unknownItem } from './scannedItem.ts';

/** `texts` is entered, and the other fields are shown to the user. */
export interface StickerEntry {
  readonly texts: EnteredTexts;
  readonly catalog: string;
  readonly lotCode: string;
}

export interface StickerGroups {
  readonly entries: readonly StickerEntry[];
  /** Messages about unknown items, unreadable barcodes, and lots without an item. */
  readonly leftOut: readonly string[];
}

/**
 * The tangent of 8 degrees, because users hold a phone up to 8 degrees askew. This value corrects two measurements:
 *
 * - If two barcodes are side by side, one appears higher than the other. The difference is their distance multiplied by
 *   this value.
 * - The app finds only lines that cross all bars, so it measures too small a height. The missing height is the
 *   barcode's width multiplied by this value.
 */
const handLean = Math.tan((8 * Math.PI) / 180);

/** True if a plain text is too long for a catalog number or a lot. */
const isTooLong = (text: string) => withoutSeparators(text).length > 25;

/** What a barcode contains. `other` means that there is nothing to add, for example only a date. */
type Role = 'whole' | 'item' | 'lot' | 'text' | 'RFID' | 'unreadable' | 'other';

interface Sticker extends ReadCode {
  readonly role: Role;
  /** The number and the lot of a label are usually of the same kind. */
  readonly kind: BarcodeKind;
  /** The rotation in quarter turns. */
  readonly turns: number;
  /** The position, measured as if the barcode were upright. */
  readonly left: number;
  readonly right: number;
  readonly middle: number;
}

/** Converts the printed form of GS1, such as "(01)…(10)…", which some barcodes contain. */
const withSeparators = (text: string) =>
  /^\(\d{2,3}\)/.test(text) ? text.replace(/\((\d{2,3})\)/g, `${groupSeparator}$1`).slice(1) : text;

/** Matches a barcode with the number in the first line and the lot in the second. */
const twoLines = /^([^\r]+)\r([^\r]+)$/;

/**
 * The forms of expiry dates in plain barcodes. "052029" and "290531" are left out, because many lots have six digits.
 */
const expiryDatePatterns = [
  'YYYY-MM-DD',
  'YYYYMMDD',
  'DD.MM.YYYY',
  'DD/MM/YYYY',
  'MM/DD/YYYY',
  'YYYY-MM',
  'YYYY/MM',
  'MM/YYYY',
];

/** False for a date that has passed, because such a text may be a lot. */
const isExpiryDate = (text: string) =>
  expiryDatePatterns.some((pattern) => {
    const date = readDate(text, pattern);
    const precision = pattern.includes('DD') ? 'day' : 'month';
    // "45671012" is a lot, and not a day in the year 4567.
    return date && date.year() < 2100 && !date.isBefore(dayjs(), precision);
  });

const isQuantity = (text: string) => /^\d\d?$/.test(text);

async function roleOf(
  text: string,
  { kind }: FoundCode,
  { isReviewed }: Grouping,
  settings: ScanSettings,
): Promise<Role> {
  if (twoLines.test(text)) return 'whole';
  if (kind === 'QR' && !isBarcode(text, settings)) return readRFID(text) === undefined ? 'other' : 'RFID';
  if (!isBarcode(text, settings)) {
    const printed = withoutSeparators(text);
    if (await inventoryItem.hasCatalogNumber(printed)) return 'item';
    // Some makers print the expiry date and the quantity as plain barcodes.
    return isExpiryDate(printed) || isQuantity(printed) ? 'other' : 'text';
  }
  const scan = readScan(text, settings);
  if (!isReviewed && 'gtin' in scan && !hasCheckDigit(scan.gtin)) {
    // The barcode was probably misread. But some makers use wrong check digits, and their numbers are in the catalog.
    if (!(await inventoryItem.findCatalogNumber(scan.gtin))) return 'other';
  }
  if (!isReviewed && hasImpossibleDate(text, settings)) return 'gtin' in scan ? 'unreadable' : 'other';
  if (scan.kind === 'lot' || scan.kind === 'unreadable' || scan.kind === 'other') return scan.kind;
  return isWholeItem(text, settings) ? 'whole' : 'item';
}

/** Adds the sign that a hand scanner sends for the kind of the barcode, for example "]C1" for GS1. */
function signed({ text, kind, isGS1, isPlain }: FoundCode): string {
  if (isGS1) return withGS1Sign(text);
  const printed = withSeparators(text);
  return isPlain && kind !== 'QR' && printed === text ? withOtherSign(text) : printed;
}

async function toSticker(found: FoundCode, grouping: Grouping, settings: ScanSettings): Promise<Sticker> {
  const { topLeft, topRight, bottomRight, bottomLeft } = found.corners;
  const turns = Math.round(Math.atan2(topRight.y - topLeft.y, topRight.x - topLeft.x) / (Math.PI / 2)) & 3;
  const [along, down] = [
    [(p: Point) => p.x, (p: Point) => p.y],
    [(p: Point) => p.y, (p: Point) => -p.x],
    [(p: Point) => -p.x, (p: Point) => -p.y],
    [(p: Point) => -p.y, (p: Point) => p.x],
  ][turns] as [(p: Point) => number, (p: Point) => number];
  const points = [topLeft, topRight, bottomRight, bottomLeft];
  const heights = points.map(down);
  const text = signed(found);
  return {
    found,
    text,
    role: await roleOf(text, found, grouping, settings),
    kind: kindOf(text, settings),
    turns,
    left: Math.min(...points.map(along)),
    right: Math.max(...points.map(along)),
    middle: heights.reduce((sum, y) => sum + y, 0) / heights.length,
  };
}

interface Pair {
  readonly item: Sticker;
  readonly lot: Sticker;
  readonly distance: number;
}

const isNumber = ({ role }: Sticker) => role === 'item' || role === 'text';
const isLot = ({ role }: Sticker) => role === 'lot' || role === 'text';
const gapOf = (one: Sticker, other: Sticker) => gapBetween(one.found.corners, other.found.corners);

const isInColumn = (one: Sticker, other: Sticker) => one.left < other.right && other.left < one.right;

/** Finds the lot of each number. Prefers two barcodes of the same kind, and then the smallest distance. */
function findPairs(
  stickers: readonly Sticker[],
  { proximity, isReviewed }: Grouping,
  settings: ScanSettings,
): Pair[] {
  const isSure = ({ item, lot }: Pair) => item.kind === lot.kind && item.role !== 'text';

  /** If the barcode is askew, the gap below it appears larger by this value. */
  const lostHeight = ({ left, right }: Sticker) => (right - left) * handLean;

  /** True if the lot is above the number, but so close that it cannot belong to another label. */
  const isUpperLot = (item: Sticker, lot: Sticker) =>
    !isReviewed &&
    lot.role === 'lot' &&
    stickers.filter(({ kind }) => kind === item.kind).length === 2 &&
    gapOf(item, lot) <
      lengthOf({ from: item.found.corners.topLeft, to: item.found.corners.bottomLeft }) * 0.7 +
        lostHeight(item);

  function canBelong(item: Sticker, lot: Sticker): boolean {
    if (item === lot || item.turns !== lot.turns) return false;
    // Only pictures of the live camera can be askew.
    const lean = isReviewed ? 0 : (Math.abs(lot.left + lot.right - item.left - item.right) / 2) * handLean;
    const slack = Math.max(proximity / 10, lean);
    const isStraight = isInColumn(item, lot) || lot.middle < item.middle + Math.max(proximity / 3, lean);
    if (!isReviewed && !(isStraight && item.kind === lot.kind)) return false;
    if (item.role === 'whole' && !hasBetterLot(item.text, lot.text, settings)) return false;
    // A lot is usually below or beside its number. A lot above its number must be very close.
    if (lot.middle < item.middle - slack) return isUpperLot(item, lot);
    if (item.role !== 'text' || lot.role !== 'text') return true;
    // Two plain texts do not show which is the lot. So assume that the lot is below the number or at its right.
    const isBehind = lot.middle > item.middle + slack || lot.left > item.left;
    return isBehind && item.text !== lot.text && !isTooLong(item.text) && !isTooLong(lot.text);
  }

  /**
   * True if no other barcode nearby fits the number or the lot equally well. On a dense sheet, a lot that is printed
   * above or beside its number can be near two numbers.
   */
  function isClear({ item, lot, distance }: Pair): boolean {
    const isAsNear = (one: Sticker, other: Sticker) => {
      const lost = !isInColumn(item, lot) && isInColumn(one, other) ? lostHeight(one) : 0;
      return gapOf(one, other) < distance * 1.1 + lost;
    };
    return stickers
      .filter((other) => other !== item && other !== lot && other.kind === lot.kind)
      .every((other) => {
        // A plain text near a number from the catalog is not a number itself. "Near" means up to twice `proximity`,
        // because a date may be printed between the two.
        const isNoNumber =
          item.role === 'text' && other.role === 'item' && gapOf(item, other) <= 2 * proximity;
        const isRival =
          isNoNumber || (isNumber(other) && isAsNear(other, lot)) || (isLot(other) && isAsNear(item, other));
        return !isRival || hasBetterLot(other.text, lot.text, settings);
      });
  }

  const lots = stickers.filter(isLot);
  const pairs = stickers
    .filter((sticker) => sticker.role === 'whole' || isNumber(sticker))
    .flatMap((item) => lots.filter((lot) => canBelong(item, lot)).map((lot) => ({ item, lot })))
    .map((pair) => ({ ...pair, distance: gapOf(pair.item, pair.lot) }))
    .filter((pair) => pair.distance <= proximity && (isReviewed || isClear(pair)))
    .sort((one, other) => Number(isSure(other)) - Number(isSure(one)) || one.distance - other.distance);

  const taken = new Set<Sticker>();
  return pairs.filter(({ item, lot }) => {
    if (taken.has(item) || taken.has(lot)) return false;
    taken.add(item).add(lot);
    return true;
  });
}

function textsOf({ text, role }: Sticker): EnteredTexts | undefined {
  if (role === 'RFID') return { ...noTexts, rfid: text };
  const [, catalog = text, lot = ''] = twoLines.exec(text) ?? [];
  if (role === 'text' && isTooLong(text)) return undefined;
  return { ...noTexts, catalog, lot };
}

/** Identifies the item on a label, or explains why it cannot be added. */
async function read(codes: readonly Sticker[], settings: ScanSettings): Promise<Reading | undefined> {
  const [first, second] = codes as [Sticker, Sticker?];
  const scan = readScan(first.text, settings);
  const unread = { codes, texts: noTexts, catalog: '', lotCode: '', says: 'nothing' } as const;
  if (first.role === 'lot') {
    const lotCode = readLot(first.text, settings);
    return { ...unread, says: 'lot', lotCode, leftOut: `${label('lbl_lot_code')} ${lotCode}` };
  }
  const isUnreadable = first.role === 'unreadable' && 'gtin' in scan;
  const texts = second
    ? { ...noTexts, catalog: first.text, lot: second.text }
    : isUnreadable
      ? { ...noTexts, catalog: `01${scan.gtin}` }
      : textsOf(first);
  if (!texts) return undefined;
  if (texts.rfid) return { ...unread, texts };
  const says = second || first.role === 'whole' ? 'whole' : first.role === 'text' ? 'text' : 'item';
  try {
    const item = await identify(texts, settings, unknownItem);
    const catalog = item?.catalog ?? withoutSeparators(texts.catalog);
    const reading = { codes, texts, catalog, lotCode: item?.lotCode ?? withoutSeparators(texts.lot) };
    if (!isUnreadable) return { ...reading, says };
    return { ...reading, says: 'nothing', leftOut: message('msgUnreadableBarcode', scan.gtin) };
  } catch (error) {
    if (!(error instanceof NumberedError && error.number === unknownItem)) throw error;
    const name = scan.kind === 'GTIN' ? scan.gtin : texts.catalog;
    return { ...unread, texts, says: 'whole', leftOut: `${error.text}: ${name}` };
  }
}

/** Returns the labels from top to bottom, as if the barcodes were upright. */
export async function readLabels(
  codes: readonly FoundCode[],
  grouping: Grouping,
  settings: ScanSettings,
): Promise<Label[]> {
  const all = await Promise.all(codes.map((code) => toSticker(code, grouping, settings)));
  const stickers = all
    .filter(({ role }) => role !== 'other')
    .sort((one, other) => one.middle - other.middle || one.left - other.left);
  const pairs = findPairs(stickers, grouping, settings);
  const paired = new Set(pairs.flatMap(({ item, lot }) => [item, lot]));
  const groups = [
    ...stickers.flatMap((sticker) =>
      pairs.filter(({ item }) => item === sticker).map(({ item, lot }) => [item, lot]),
    ),
    ...stickers.filter((sticker) => !paired.has(sticker)).map((sticker) => [sticker]),
  ];
  const readings: Reading[] = [];
  for (const group of groups) {
    const reading = await read(group, settings);
    if (reading) readings.push(reading);
  }
  return toLabels(readings, grouping, settings);
}

/** Ignores catalog numbers, which can look like RFID tags. */
export async function readTags(codes: readonly FoundCode[], settings: ScanSettings): Promise<Label[]> {
  const canBeTag = ({ text, isGS1 }: FoundCode) =>
    !isGS1 && readRFID(text) !== undefined && !isBarcode(text, settings);
  const areNumbers = await Promise.all(codes.map(({ text }) => inventoryItem.hasCatalogNumber(text)));
  const tags = codes.filter((code, index) => canBeTag(code) && !areNumbers[index]);
  return tags.map((found) => {
    const allCodes = [{ text: found.text, found }];
    const texts = { ...noTexts, rfid: found.text };
    return { codes: allCodes, allCodes, texts, catalog: found.text, lotCode: '', says: 'whole' };
  });
}

/**
 * `proximity` is the largest distance between a number and its lot, if the longer side of the picture has 2200 pixels.
 */
export async function groupCatalogLotcode(
  codes: readonly FoundCode[],
  proximity: number,
  settings: ScanSettings,
): Promise<StickerGroups> {
  const found = await readLabels(codes, { proximity, isReviewed: true }, settings);
  const rank = ({ texts: { rfid }, lotCode }: StickerEntry) => (rfid ? 2 : lotCode ? 0 : 1);
  return {
    entries: found.filter(({ leftOut }) => !leftOut).sort((one, other) => rank(one) - rank(other)),
    leftOut: found.flatMap(({ leftOut }) => leftOut ?? []),
  };
}
