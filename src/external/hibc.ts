/**
 * Reads the catalog number and the lot from HIBC barcodes. They begin with "+" and end with a check character. A
 * barcode with a lot has a link character before the check character. Both can be blanks, and are not checked.
 *
 * Do not change how a lot is read, not even to correct an error. The app recognises recorded units by their lots, so
 * the same box would then count as a new unit.
 */

/**
 * How the lot is read after "+$". 0 is the option "Default". 1 is "Modification 001", for labels with a date before the
 * lot.
 */
export type Modification = 0 | 1;

/** Removes the "*" at both ends of a Code 39 barcode. */
const withoutStars = (text: string) => (/^\*.*\*$/s.test(text) ? text.slice(1, -1) : text);

/**
 * Returns the text from `start`, without the last two characters. Do not use `slice`, which returns an empty text if a
 * barcode is too short for its format.
 */
const withoutEnd = (text: string, start: number) => text.substring(start, text.length - 2);

/** The length of a quantity by its first digit. Without an 8 or a 9, there is no quantity. */
const quantityLengths: Readonly<Record<string, number>> = { 8: 3, 9: 6 };
/** The length of a date by its first digit. A date with another first digit has the form MMYY. */
const dateLengths: Readonly<Record<string, number>> = { 2: 7, 3: 7, 4: 9, 5: 6, 6: 8, 7: 1 };

/** Returns the lot after "+$$". A quantity and a date can be in front of the lot. */
function parseTwoDollar(text: string): string {
  // After "+$$7", the link character and the check character stay in the lot, unless they are blanks.
  if (text.startsWith('+$$7')) return text.slice(4).trimEnd();
  const date = 3 + (quantityLengths[text.charAt(3)] ?? 0);
  return withoutEnd(text, date + (dateLengths[text.charAt(date)] ?? 4));
}

function getLotCode(text: string, modification: Modification): string {
  const isLong = text.length > 10;
  if (/^\+\d/.test(text)) return withoutEnd(text, 6);
  if (/^\+\$[^$]/.test(text) && isLong && modification === 0) return withoutEnd(text, 2);
  if (/^\+\$[A-Za-z\d]./s.test(text)) return withoutEnd(text, isLong ? 7 : 2);
  return /^\+\$\$\d./s.test(text) ? parseTwoDollar(text) : text.trimEnd();
}

/** True if the barcode contains a catalog number. The letter after "+" belongs to the maker's code. */
export const isItemBarcode = (text: string) => /^\*?\+[A-Za-z]./s.test(text);
export const isLotBarcode = (text: string) => /^\*?\+[\d$]./s.test(text);

/** Returns the catalog number or the lot, depending on the barcode. Returns any other text unchanged. */
export function parseBarCode(text: string, modification: Modification, barCodeIsCombined = false): string {
  const code = withoutStars(text);
  if (/^\+[A-Za-z]./s.test(code)) return barCodeIsCombined ? code.substring(5) : withoutEnd(code, 5);
  return /^\+[\d$]./s.test(code) ? getLotCode(code, modification) : code;
}

/**
 * Matches a catalog number, "/", and a lot after "$" or after a date of five digits. The pattern is strict, because a
 * catalog number can also contain "/".
 */
const combinedWithoutDollars = /^\+[A-Za-z][^/]+\/(?:\$|\d{5})[^$]/;

/** True if the barcode contains both the catalog number and the lot. */
export const isCombined = (text: string) =>
  text.includes('/$$', 1) || combinedWithoutDollars.test(withoutStars(text));

function parseLotBehindSlash(secondary: string, modification: Modification): string {
  if (!secondary.startsWith('$')) return secondary.slice(5);
  const lot = secondary.slice(1);
  return modification === 1 && lot.length > 6 ? lot.slice(5) : lot;
}

/**
 * Returns the catalog number before "/", and the lot after it. After "/$$", the lot usually loses its last character:
 * the code removes a link character, but these barcodes have none. Do not correct this: see the top of this file.
 */
export function parseCombined(text: string, modification: Modification): [catalog: string, lot: string] {
  const code = withoutStars(text);
  const [primary = '', secondary = ''] = code.split('/');
  const [, withoutCheck = ''] = code.slice(0, -1).split('/');
  const lot = secondary.startsWith('$$')
    ? parseBarCode(`+${secondary}`, 1)
    : parseLotBehindSlash(withoutCheck, modification);
  return [parseBarCode(primary.slice(0, -1), 0, true), lot];
}
