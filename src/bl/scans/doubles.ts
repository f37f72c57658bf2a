/**
 * Many labels say the same in a second kind of barcode, which must not become a second unit. Equal labels have barcodes
 * of the same kinds, so two of one kind are always two labels.
 */
import { areOfTwoItems, fieldsOf, hasBetterLot, kindOf, type ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { gapBetween } from '../../external/reader/places.ts';
import type { EnteredTexts } from './scannedItem.ts';

/** How barcodes become labels. */
export interface Grouping {
  /** How far the barcodes of one label may lie apart. */
  readonly proximity: number;
  /**
   * The user sees what comes of it before it is entered. Then a lot that lies askew, or is in another kind of barcode, is
   * better than none.
   */
  readonly isReviewed: boolean;
}

/** What was read of one label, in one kind of barcode. */
export interface Reading {
  readonly codes: readonly ReadCode[];
  readonly texts: EnteredTexts;
  /** Empty where it is not known. */
  readonly catalog: string;
  readonly lotCode: string;
  /** A plain text alone can be a number, a lot, or anything else. */
  readonly says: 'whole' | 'item' | 'lot' | 'text' | 'nothing';
  /** Why it cannot be entered. */
  readonly leftOut?: string;
}

export interface ReadCode {
  readonly text: string;
  readonly found: FoundCode;
}

/** The reading that can be entered, and says most. */
export interface Label extends Reading {
  /** Those of the other readings too. */
  readonly allCodes: readonly ReadCode[];
}

/** HIBC has no room for the signs in some numbers. */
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

/** Whether they name two lots, or two items. */
export function contradicts(one: Reading, other: Reading, settings: ScanSettings): boolean {
  const lots = new Set([one, other].map(({ lotCode }) => lotCode.toUpperCase()).filter(Boolean));
  if (lots.size > 1 && !hasBetter(one, other, settings) && !hasBetter(other, one, settings)) return true;
  return one.codes.some(({ text }) => other.codes.some((code) => areOfTwoItems(text, code.text, settings)));
}

const isPlain = ({ codes }: Reading, settings: ScanSettings) =>
  codes.every(({ text }) => kindOf(text, settings) === 'plain');

/** All readings of each label. */
function findLabels(
  readings: readonly Reading[],
  { proximity, isReviewed }: Grouping,
  settings: ScanSettings,
): Reading[][] {
  const kindsOf = ({ codes }: Reading) =>
    codes.map(({ text, found }) => `${found.kind} ${fieldsOf(text, settings)}`);

  /** Beside the maker's number, whose own lot cannot be read, a plain text can be the hospital's. */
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
    /** On a tight sheet a reading is near two labels. One that has taken the place of another finds it a new one. */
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

/** In the order in which their readings were given. */
export function toLabels(readings: readonly Reading[], grouping: Grouping, settings: ScanSettings): Label[] {
  // Only the maker's own barcodes tell the expiry date.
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
