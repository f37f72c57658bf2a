/**
 * Reads the catalog number and the lot from HIBC barcodes. They begin with "+" and end with a check character, and
 * with a link character before it where they carry a lot; neither is compared. Both can be a blank.
 *
 * A unit is known by the lot that these rules give: a changed rule would part it from what is recorded already.
 * Positions are cut with `substring`, which gives a short text where a barcode is too short for its form.
 */

/** How the lot of a "+$" barcode is read: 0 is "Default", 1 "Modification 001", for labels with a date before the lot. */
export type Modification = 0 | 1;

/** Code 39 shows its start and stop characters. */
const withoutStars = (text: string) => (/^\*.*\*$/s.test(text) ? text.slice(1, -1) : text);

const withoutEnd = (text: string, start: number) => text.substring(start, text.length - 2);

/** The length of the quantity, which "8" and "9" announce. */
const quantityLengths: Readonly<Record<string, number>> = { 8: 3, 9: 6 };
/** The length of the date by its first character; without one of these it is a month and a year. */
const dateLengths: Readonly<Record<string, number>> = { 2: 7, 3: 7, 4: 9, 5: 6, 6: 8, 7: 1 };

/** "+$$", a quantity or none, a date or none, the lot. */
function parseTwoDollar(text: string): string {
  // Here the link and the check character stay with the lot, unless they are blanks at its end.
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

/** "+" and the letters of a labeler begin the barcode of an item. */
export const isItemBarcode = (text: string) => /^\*?\+[A-Za-z]./s.test(text);
export const isLotBarcode = (text: string) => /^\*?\+[\d$]./s.test(text);

/** The catalog number or the lot, whichever the barcode carries. Any other text comes back as it is. */
export function parseBarCode(text: string, modification: Modification, barCodeIsCombined = false): string {
  const code = withoutStars(text);
  if (/^\+[A-Za-z]./s.test(code)) return barCodeIsCombined ? code.substring(5) : withoutEnd(code, 5);
  return /^\+[\d$]./s.test(code) ? getLotCode(code, modification) : code;
}

/** Behind "+" and the letters of a labeler, also a lot with a day or without. Other numbers hold "/" too. */
const combinedWithoutDollars = /^\+[A-Za-z][^/]+\/(?:\$|\d{5})[^$]/;

/** Catalog number and lot in one barcode. */
export const isCombined = (text: string) =>
  text.includes('/$$', 1) || combinedWithoutDollars.test(withoutStars(text));

/** "$" and the lot, or a day of five digits and the lot. */
function parseLotBehindSlash(secondary: string, modification: Modification): string {
  if (!secondary.startsWith('$')) return secondary.slice(5);
  const lot = secondary.slice(1);
  return modification === 1 && lot.length > 6 ? lot.slice(5) : lot;
}

/**
 * The part behind "/" has no link character. Where it begins with "$$" it is read as a barcode of its own all the same,
 * so the last character of the lot goes with the check character.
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
