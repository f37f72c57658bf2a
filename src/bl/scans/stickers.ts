/**
 * From the barcodes of a sticker sheet to its items: a label has one barcode for the whole item, or one for its number
 * and below it one for its lot. "Below" follows the direction in which the codes are read, whichever way the sheet lay.
 */
import { groupSeparator } from '../../core/inputFilters.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import {
  isBarcode,
  readLot,
  readScan,
  type ScanSettings,
  withoutSeparators,
} from '../../external/barcodes.ts';
import { withGS1Sign } from '../../external/gs1.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import type { Point } from '../../external/reader/places.ts';
import { type Reading, withoutDoubles } from './doubles.ts';
import { type EnteredTexts, identify, isWholeItem, unknownItem } from './scannedItem.ts';

/** As it is entered, and as the user knows it. */
export interface StickerEntry {
  readonly texts: EnteredTexts;
  readonly catalog: string;
  readonly lotCode: string;
}

export interface StickerGroups {
  readonly entries: readonly StickerEntry[];
  /** What cannot be entered: items that the catalog lacks, unreadable barcodes, and lots without an item. */
  readonly leftOut: readonly string[];
}

/** Two longer plain texts are no number and lot. */
const longestText = 25;

/** "other" codes say nothing that is entered. */
type Role = 'whole' | 'item' | 'lot' | 'text' | 'RFID' | 'unreadable' | 'other';

interface Sticker {
  readonly found: FoundCode;
  readonly text: string;
  readonly role: Role;
  /** Quarter turns from upright. */
  readonly turns: number;
  /** As seen by whoever reads the code upright. */
  readonly points: readonly Point[];
}

/** Some codes hold what is printed below others: "(01)…(10)…". */
const withSeparators = (text: string) =>
  /^\(\d{2,3}\)/.test(text) ? text.replace(/\((\d{2,3})\)/g, `${groupSeparator}$1`).slice(1) : text;

/** Number and lot in two lines are a whole item too. */
const twoLines = /^([^\r]+)\r([^\r]+)$/;

function roleOf(text: string, { kind }: FoundCode, settings: ScanSettings): Role {
  if (kind === 'QR') return 'RFID';
  if (twoLines.test(text)) return 'whole';
  if (!isBarcode(text, settings)) return 'text';
  const scan = readScan(text, settings);
  if (scan.kind === 'lot' || scan.kind === 'unreadable' || scan.kind === 'other') return scan.kind;
  return isWholeItem(text, settings) ? 'whole' : 'item';
}

function toSticker(code: FoundCode, settings: ScanSettings): Sticker {
  const { topLeft, topRight, bottomRight, bottomLeft } = code.corners;
  const turns = Math.round(Math.atan2(topRight.y - topLeft.y, topRight.x - topLeft.x) / (Math.PI / 2)) & 3;
  const [along, down] = [
    [(p: Point) => p.x, (p: Point) => p.y],
    [(p: Point) => p.y, (p: Point) => -p.x],
    [(p: Point) => -p.x, (p: Point) => -p.y],
    [(p: Point) => -p.y, (p: Point) => p.x],
  ][turns] as [(p: Point) => number, (p: Point) => number];
  const text = code.isGS1 && code.kind !== 'QR' ? withGS1Sign(code.text) : withSeparators(code.text);
  return {
    found: code,
    text,
    role: roleOf(text, code, settings),
    turns,
    points: [topLeft, topRight, bottomRight, bottomLeft].map((point) => ({
      x: along(point),
      y: down(point),
    })),
  };
}

const heightOf = ({ points }: Sticker) => points.reduce((sum, { y }) => sum + y, 0) / points.length;

interface Pair {
  readonly item: Sticker;
  readonly lot: Sticker;
  readonly distance: number;
}

/** The lot lies below, or beside and hardly higher. */
function pairOf(item: Sticker, lot: Sticker, proximity: number): Pair | undefined {
  if (item === lot || item.turns !== lot.turns) return undefined;
  const distances = item.points.flatMap((from) =>
    lot.points
      .map((to) => ({ x: to.x - from.x, y: to.y - from.y }))
      .filter(({ x, y }) => Math.abs(x) <= proximity && y <= proximity && y >= -proximity / 10)
      .map(({ x, y }) => Math.hypot(x, y)),
  );
  return distances.length > 0 ? { item, lot, distance: Math.min(...distances) } : undefined;
}

function findPairs(stickers: readonly Sticker[], proximity: number): Pair[] {
  const numbers = stickers.filter(({ role }) => role === 'item' || role === 'text');
  const lots = stickers.filter(({ role }) => role === 'lot' || role === 'text');
  const all = numbers.flatMap((item) => lots.flatMap((lot) => pairOf(item, lot, proximity) ?? []));
  const isPlain = ({ item, lot }: Pair) => item.role === 'text' && lot.role === 'text';

  const taken = new Set<Sticker>();
  const sure: Pair[] = [];
  const nearestFirst = all
    .filter((pair) => !isPlain(pair) && heightOf(pair.lot) >= heightOf(pair.item) - proximity / 10)
    .sort((one, other) => one.distance - other.distance);
  for (const pair of nearestFirst) {
    if (taken.has(pair.item) || taken.has(pair.lot)) continue;
    taken.add(pair.item).add(pair.lot);
    sure.push(pair);
  }
  // Nothing tells which of two plain texts is the lot, so the user is shown every way in which they can belong together.
  const plain = all.filter(
    (pair) =>
      isPlain(pair) &&
      !taken.has(pair.item) &&
      !taken.has(pair.lot) &&
      pair.item.text !== pair.lot.text &&
      Math.max(pair.item.text.length, pair.lot.text.length) <= longestText,
  );
  return [...sure, ...plain];
}

const noTexts: EnteredTexts = { catalog: '', lot: '', rfid: '' };

/** What is to be entered. Nothing for a text that can be no number. */
function textsOf({ text, role }: Sticker): EnteredTexts | undefined {
  if (role === 'RFID') return { ...noTexts, rfid: text };
  const [, catalog = text, lot = ''] = twoLines.exec(text) ?? [];
  if (role === 'text' && text.length > longestText) return undefined;
  return { ...noTexts, catalog, lot };
}

/** From top to bottom, as somebody reads the sheet who holds it upright. */
function inOrder(stickers: readonly Sticker[]): Sticker[] {
  const left = ({ points }: Sticker) => Math.min(...points.map(({ x }) => x));
  return [...stickers].sort((one, other) => heightOf(one) - heightOf(other) || left(one) - left(other));
}

/** Which item it is, or why it cannot be entered. Nothing for a text that can be no number. */
async function read(codes: readonly Sticker[], settings: ScanSettings): Promise<Reading | undefined> {
  const [first, second] = codes as [Sticker, Sticker?];
  const scan = readScan(first.text, settings);
  const unread = { codes, texts: noTexts, catalog: '', lotCode: '' };
  if (first.role === 'lot') {
    return { ...unread, leftOut: `${label('lbl_lot_code')} ${readLot(first.text, settings)}` };
  }
  const isUnreadable = first.role === 'unreadable' && 'gtin' in scan;
  const texts = second
    ? { ...noTexts, catalog: first.text, lot: second.text }
    : isUnreadable
      ? { ...noTexts, catalog: `01${scan.gtin}` }
      : textsOf(first);
  if (!texts) return undefined;
  if (texts.rfid) return { ...unread, texts };
  try {
    const item = await identify(texts, settings, unknownItem);
    const catalog = item?.catalog ?? withoutSeparators(texts.catalog);
    const reading = { codes, texts, catalog, lotCode: item?.lotCode ?? texts.lot };
    return isUnreadable ? { ...reading, leftOut: message('msgUnreadableBarcode', scan.gtin) } : reading;
  } catch (error) {
    if (!(error instanceof NumberedError && error.number === unknownItem)) throw error;
    return { ...unread, leftOut: `${error.text}: ${scan.kind === 'GTIN' ? scan.gtin : texts.catalog}` };
  }
}

/** `proximity` is how many pixels a lot may lie from its number, in a picture with a long side of 2200. */
export async function groupCatalogLotcode(
  codes: readonly FoundCode[],
  proximity: number,
  settings: ScanSettings,
): Promise<StickerGroups> {
  const stickers = inOrder(
    codes.map((code) => toSticker(code, settings)).filter(({ role }) => role !== 'other'),
  );
  const pairs = findPairs(stickers, proximity);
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
  const found = withoutDoubles(readings, proximity, settings);
  const rank = ({ texts: { rfid }, lotCode }: StickerEntry) => (rfid ? 2 : lotCode ? 0 : 1);
  return {
    entries: found.filter(({ leftOut }) => !leftOut).sort((one, other) => rank(one) - rank(other)),
    leftOut: found.flatMap(({ leftOut }) => leftOut ?? []),
  };
}
