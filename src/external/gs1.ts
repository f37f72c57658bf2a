/**
 * Splits the text of a GS1 barcode into its fields. Each field begins with an application identifier (AI) for its
 * content. For example, "10L7" is the lot "L7".
 */
import { groupSeparator } from '../core/inputFilters.ts';

/** The AIs that a branch accepts. */
export interface Gs1Lists {
  readonly gs1AI2s: string | number | null;
  readonly gs1AI3s: string | number | null;
}

/**
 * The content of each field by its AI: "01" is the GTIN (the worldwide number of an item), "10" the lot, "17" the
 * expiry date (YYMMDD, where day 00 is the last day of the month), "21" the serial number, and "240" the catalog
 * number.
 */
export type Gs1Elements = ReadonlyMap<string, string>;

/** The signs that some scanners type before the text of a GS1 barcode. */
const gs1Signs = /^\s*\](?:C1|d2|Q3|e0)/;
export const hasGS1Sign = (text: string): boolean => gs1Signs.test(text);

/**
 * Matches the sign for the type of any barcode, such as "]C1" for GS1. After "]C0" or "]A0", a text such as "1021" is
 * plain, although it begins like a GS1 field.
 */
export const symbologySign = /^\s*\][A-Za-z][A-Za-z\d]/;
export const hasOtherSign = (text: string): boolean => symbologySign.test(text) && !hasGS1Sign(text);

export const withGS1Sign = (text: string): string => `]C1${text}`;
export const withOtherSign = (text: string): string => `]C0${text}`;

/** The end of a field without a fixed length. Some scanners type "|" instead of the GS1 separator. */
const fieldEnd = `[|${groupSeparator}]`;
const betweenFields = new RegExp(`^(?:${fieldEnd}|[\\r\\n])+`);
/** Some scanners type these characters before the first field. */
const beforeFirst = new RegExp(`^[\\r\\n${groupSeparator}]+`);

const digits = (length: number) => new RegExp(`^\\d{${length}}`);
/**
 * Matches a field with up to `length` characters. A line break also ends the field, because a text can contain two
 * scans.
 */
const upTo = (length: number) => new RegExp(`^[!"%-?A-Z_a-z]{1,${length}}(?=${fieldEnd}|\\r*(?:\\n|$))`);

const companyInternal = ['91', '92', '93', '94', '95', '96', '97', '98', '99'];

const aiDefs: ReadonlyMap<string, RegExp> = new Map([
  ['01', digits(14)],
  ['10', upTo(20)],
  ['11', digits(6)],
  ['17', digits(6)],
  ['21', upTo(20)],
  ['22', upTo(29)],
  ...companyInternal.map((ai) => [ai, upTo(30)] as const),
  ['240', upTo(30)],
  ['241', upTo(30)],
]);

/**
 * Returns the AI at the beginning of the text if the branch accepts it. The lists are searched as plain texts, because
 * the server can separate the AIs in different ways.
 */
function findNextAI(text: string, { gs1AI2s, gs1AI3s }: Gs1Lists): string | undefined {
  const listed = (length: number, list: unknown) =>
    text.length >= length && `${list}`.includes(text.slice(0, length));
  if (listed(2, gs1AI2s)) return text.slice(0, 2);
  return listed(3, gs1AI3s) ? text.slice(0, 3) : undefined;
}

/** Converts field 22 (month, year, lot and one more character) into the fields 17 (expiry date) and 10 (lot). */
function parseAI22Content(data: string, lists: Gs1Lists): Gs1Elements | undefined {
  const [, month, year, lot] = /^(0[1-9]|1[0-2])(\d\d)(.+).$/.exec(data) ?? [];
  return lot ? splitGS1(`17${year}${month}0010${lot}`, lists) : undefined;
}

export const isGS1Off = ({ gs1AI2s, gs1AI3s }: Gs1Lists): boolean =>
  gs1AI2s === null || gs1AI3s === null || `${gs1AI2s}${gs1AI3s}` === '';

/** Stops at a field that is unreadable, or that the branch does not accept. */
function readElements(text: string, lists: Gs1Lists): { elements: Map<string, string>; isWhole: boolean } {
  const elements = new Map<string, string>();
  if (isGS1Off(lists)) return { elements, isWhole: false };
  let rest = text.replace(beforeFirst, '');
  while (rest) {
    const ai = findNextAI(rest, lists);
    const [data] = (ai && aiDefs.get(ai)?.exec(rest.slice(ai.length))) || [];
    if (!ai || !data) return { elements, isWhole: false };
    if (ai === '22') {
      const meant = parseAI22Content(data, lists);
      if (!meant) return { elements, isWhole: false };
      for (const [key, value] of meant) elements.set(key, value);
    }
    elements.set(ai, data);
    rest = rest.slice(ai.length + data.length).replace(betweenFields, '');
  }
  return { elements, isWhole: true };
}

/**
 * Returns undefined if any part of the text is unreadable, because the rest could name a wrong item. If there is no
 * catalog number, the GTIN is used as field 240.
 */
export function splitGS1(text: string, lists: Gs1Lists): Gs1Elements | undefined {
  const { elements, isWhole } = readElements(text, lists);
  if (!isWhole) return undefined;
  const gtin = elements.get('01');
  if (gtin && !elements.has('240')) elements.set('240', gtin);
  return elements;
}

/**
 * True if the last digit of the GTIN is correct, or if the text is empty. A wrong digit means that the camera has
 * misread a blurred barcode.
 */
export function hasCheckDigit(gtin: string): boolean {
  const sum = [...gtin].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 1 : 3), 0);
  return sum % 10 === 0;
}

/** Returns the GTIN even if another field is unreadable, so that a message can name the barcode. */
export const findGTIN = (text: string, lists: Gs1Lists): string | undefined =>
  readElements(text, lists).elements.get('01');
