/**
 * Many labels say the same in a second kind of barcode, which must not become a second unit. Equal labels have barcodes
 * of the same kinds, so two of one kind are always two labels.
 */
import { areOfTwoItems, fieldsOf, hasBetterLot, type ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { gapBetween } from '../../external/reader/places.ts';
import type { EnteredTexts } from './scannedItem.ts';

/** What was read of one label, in one kind of barcode. */
export interface Reading {
  readonly codes: readonly { readonly text: string; readonly found: FoundCode }[];
  readonly texts: EnteredTexts;
  /** Empty where it is not known. */
  readonly catalog: string;
  readonly lotCode: string;
  /** Why it cannot be entered. */
  readonly leftOut?: string;
}

/** HIBC has no room for the signs in some numbers. */
const lettersOf = (number: string) => number.toUpperCase().replace(/[\s./-]/g, '');

const hasBetter = (one: Reading, other: Reading, settings: ScanSettings) =>
  one.codes.some(({ text }) => other.codes.some((code) => hasBetterLot(text, code.text, settings)));

/** All readings of each label. `proximity` is how far apart its codes may lie. */
function findLabels(readings: readonly Reading[], proximity: number, settings: ScanSettings): Reading[][] {
  const kindsOf = ({ codes }: Reading) =>
    codes.map(({ text, found }) => `${found.kind} ${fieldsOf(text, settings)}`);

  function saysTheSame(one: Reading, other: Reading): boolean {
    const number = lettersOf(one.catalog);
    if (!number || number !== lettersOf(other.catalog)) return false;
    const lots = new Set([one, other].map(({ lotCode }) => lotCode.toUpperCase()).filter(Boolean));
    if (lots.size > 1 && !hasBetter(one, other, settings) && !hasBetter(other, one, settings)) return false;
    const kinds = kindsOf(other);
    return (
      !kindsOf(one).some((kind) => kinds.includes(kind)) &&
      !one.codes.some(({ text }) => other.codes.some((code) => areOfTwoItems(text, code.text, settings)))
    );
  }

  const isNear = (one: Reading, other: Reading) =>
    one.codes.some(({ found }) =>
      other.codes.some((code) => gapBetween(found.corners, code.found.corners) <= proximity),
    );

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
        if (!label.some((one) => isNear(one, reading))) return false;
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

/** One reading of each label, in the order in which they were given: that which can be entered, and says most. */
export function withoutDoubles(
  readings: readonly Reading[],
  proximity: number,
  settings: ScanSettings,
): Reading[] {
  const worthOf = ({ leftOut, lotCode }: Reading) => (leftOut ? 0 : lotCode ? 2 : 1);
  const isBetter = (one: Reading, other: Reading) =>
    worthOf(one) > worthOf(other) || (!one.leftOut && hasBetter(other, one, settings));
  const best = findLabels(readings, proximity, settings).map((label) =>
    label.reduce((kept, reading) => (isBetter(reading, kept) ? reading : kept)),
  );
  return readings.filter((reading) => best.includes(reading));
}
