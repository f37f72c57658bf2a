/**
 * Combines the barcodes of a label, so that the label is added only once. Many labels show the same content in two
 * kinds of barcodes, for example as bars and as a square. Two barcodes of the same kind with the same content belong to
 * two labels.
 */
import { areOfTwoItems, fieldsOf, hasBetterLot, kindOf, type ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { gapBetween } from '../../external/reader/places.ts';
import type { EnteredTexts } from './scannedItem.ts';

export interface Grouping {
  /** The largest distance between the barcodes of one label, in pixels. */
  readonly proximity: number;
  /**
   * True if the user checks the items before they are added, as for a sticker sheet. Doubtful lots are then accepted,
   * for example from a plain barcode beside a GS1 barcode.
   */
  readonly isReviewed: boolean;
}

/** The content of a label, as read from one kind of barcode. */
export interface Reading {
  readonly codes: readonly ReadCode[];
  readonly texts: EnteredTexts;
  /** Empty if the catalog number is not known. */
  readonly catalog: string;
  readonly lotCode: string;
  /** What the barcodes contain. `text` is a plain text that can be a number or a lot. */
  readonly says: 'whole' | 'item' | 'lot' | 'text' | 'nothing';
  /** Explains why the label cannot be added. */
  readonly leftOut?: string;
}

export interface ReadCode {
  readonly text: string;
  readonly found: FoundCode;
}

/** A label, with the content of its most complete reading. */
export interface Label extends Reading {
  /** The barcodes of all readings. */
  readonly allCodes: readonly ReadCode[];
}

/** Removes separators, because HIBC barcodes omit them. "VPK-F03" becomes "VPKF03". */
const lettersOf = (number: string) => number.toUpperCase().replace(/[\s./-]/g, '');

const hasBetter = (one: Reading, other: Reading, settings: ScanSettings) =>
  one.codes.some(({ text }) => other.codes.some((code) => hasBetterLot(text, code.text, settings)));

export const areNear = (
  codes: readonly ReadCode[],
  others: readonly ReadCode[],
  proximity: number,
): boolean =>
  codes.some(({ found }) =>
    others.some((other) => gapBetween(found.corners, other.found.corners) <= proximity),
  );

export function isSameNumber(one: Reading, other: Reading): boolean {
  const number = lettersOf(one.catalog);
  return number !== '' && number === lettersOf(other.catalog);
}

/** True if the readings name different lots or different items. */
export function contradicts(one: Reading, other: Reading, settings: ScanSettings): boolean {
  const lots = new Set([one, other].map(({ lotCode }) => lotCode.toUpperCase()).filter(Boolean));
  if (lots.size > 1 && !hasBetter(one, other, settings) && !hasBetter(other, one, settings)) return true;
  return one.codes.some(({ text }) => other.codes.some((code) => areOfTwoItems(text, code.text, settings)));
}

const isPlain = ({ codes }: Reading, settings: ScanSettings) =>
  codes.every(({ text }) => kindOf(text, settings) === 'plain');

function findLabels(
  readings: readonly Reading[],
  { proximity, isReviewed }: Grouping,
  settings: ScanSettings,
): Reading[][] {
  const kindsOf = ({ codes }: Reading) =>
    codes.map(({ text, found }) => `${found.kind} ${fieldsOf(text, settings)}`);

  /**
   * True if only a plain barcode contains a lot. The barcode can be the hospital's own, so its text may not be a lot.
   */
  const addsPlainLot = (one: Reading, other: Reading) =>
    one.lotCode !== '' && other.lotCode === '' && isPlain(one, settings) && !isPlain(other, settings);

  function saysTheSame(one: Reading, other: Reading): boolean {
    const kinds = kindsOf(other);
    if (!isReviewed && (addsPlainLot(one, other) || addsPlainLot(other, one))) return false;
    return (
      isSameNumber(one, other) &&
      !contradicts(one, other, settings) &&
      !kindsOf(one).some((kind) => kinds.includes(kind))
    );
  }

  const byKind = new Map<string, Reading[]>();
  for (const reading of readings) {
    const kind = kindsOf(reading).join();
    byKind.set(kind, [...(byKind.get(kind) ?? []), reading]);
  }
  const labels: Reading[][] = [];
  for (const ofOneKind of byKind.values()) {
    const joined = new Map<Reading[], Reading>();
    /**
     * Adds the reading to a label nearby. If the label already has a reading of the same kind, tries to move that
     * reading to another label. This can succeed, because a reading can be near two labels.
     */
    const join = (reading: Reading, tried: Set<Reading[]>): boolean =>
      labels.some((label) => {
        if (tried.has(label)) return false;
        if (!label.some(({ codes }) => areNear(codes, reading.codes, proximity))) return false;
        if (!label.every((one) => saysTheSame(one, reading))) return false;
        tried.add(label);
        const before = joined.get(label);
        if (before && !join(before, tried)) return false;
        joined.set(label, reading);
        return true;
      });
    const alone = ofOneKind.filter((reading) => !join(reading, new Set()));
    for (const [label, reading] of joined) label.push(reading);
    labels.push(...alone.map((reading) => [reading]));
  }
  return labels;
}

/** Returns each label once, in the order of the readings. */
export function toLabels(readings: readonly Reading[], grouping: Grouping, settings: ScanSettings): Label[] {
  // Prefer GS1 and HIBC barcodes, because plain barcodes contain no expiry date.
  const worthOf = (reading: Reading) =>
    reading.leftOut ? 0 : 1 + (reading.lotCode ? 2 : 0) + (isPlain(reading, settings) ? 0 : 1);
  const isBetter = (one: Reading, other: Reading) =>
    worthOf(one) > worthOf(other) || (!one.leftOut && hasBetter(other, one, settings));
  const labels = findLabels(readings, grouping, settings).map((ofLabel) => ({
    best: ofLabel.reduce((kept, reading) => (isBetter(reading, kept) ? reading : kept)),
    allCodes: ofLabel.flatMap(({ codes }) => codes),
  }));
  return readings.flatMap((reading) => {
    const label = labels.find(({ best }) => best === reading);
    return label ? { ...reading, allCodes: label.allCodes } : [];
  });
}
