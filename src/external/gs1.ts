/** Splits the text of a GS1 barcode into its elements: an application identifier (AI), and the data behind it. */
import { groupSeparator } from '../core/inputFilters.ts';

/** The AIs that a branch accepts, as its settings hold them. Null in one of the lists, or nothing in both, turns GS1 off. */
export interface Gs1Lists {
  readonly gs1AI2s: string | number | null;
  readonly gs1AI3s: string | number | null;
}

/**
 * The data by AI: "01" GTIN, "10" lot, "17" expiry date (YYMMDD, where day 00 is the last of the month), "21" serial
 * number, "240" catalog number.
 */
export type Gs1Elements = ReadonlyMap<string, string>;

/** A barcode can say itself that it is GS1. Scanners that name the kind of a barcode then begin with one of these. */
const gs1Signs = /^\s*\](?:C1|d2|Q3|e0)/;
export const hasGS1Sign = (text: string): boolean => gs1Signs.test(text);

/** "]C0", "]A0": a number or a lot as it stands on the label, though it may begin like a field of GS1. */
export const symbologySign = /^\s*\][A-Za-z][A-Za-z\d]/;
export const hasOtherSign = (text: string): boolean => symbologySign.test(text) && !hasGS1Sign(text);

/** What a camera has read, as such a scanner would type it. */
export const withGS1Sign = (text: string): string => `]C1${text}`;
export const withOtherSign = (text: string): string => `]C0${text}`;

/** Either ends data of variable length: scanners can be set to type a "|" for the separator. */
const fieldEnd = `[|${groupSeparator}]`;
const betweenFields = new RegExp(`^(?:${fieldEnd}|[\\r\\n])+`);
/** Some scanners also begin with the character, though it ends nothing there. */
const beforeFirst = new RegExp(`^[\\r\\n${groupSeparator}]+`);

const digits = (length: number) => new RegExp(`^\\d{${length}}`);
/** Of the characters that GS1 allows. The end of a line ends them too, so that two scans can stand in one text. */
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

/** The separators of the lists are the server's own, so an AI is listed when its digits stand anywhere in the text. */
function findNextAI(text: string, { gs1AI2s, gs1AI3s }: Gs1Lists): string | undefined {
  const listed = (length: number, list: unknown) =>
    text.length >= length && `${list}`.includes(text.slice(0, length));
  if (listed(2, gs1AI2s)) return text.slice(0, 2);
  return listed(3, gs1AI3s) ? text.slice(0, 3) : undefined;
}

/** Month, year, lot and one more character in one field: read as the expiry date and the lot that it stands for. */
function parseAI22Content(data: string, lists: Gs1Lists): Gs1Elements | undefined {
  const [, month, year, lot] = /^(0[1-9]|1[0-2])(\d\d)(.+).$/.exec(data) ?? [];
  return lot ? splitGS1(`17${year}${month}0010${lot}`, lists) : undefined;
}

export const isGS1Off = ({ gs1AI2s, gs1AI3s }: Gs1Lists): boolean =>
  gs1AI2s === null || gs1AI3s === null || `${gs1AI2s}${gs1AI3s}` === '';

/** The elements up to the first that cannot be read, or that the branch does not accept. */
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
 * Nothing when any part of the text is not GS1: a half-read scan would name another item. A GTIN also stands in for
 * a missing catalog number.
 */
export function splitGS1(text: string, lists: Gs1Lists): Gs1Elements | undefined {
  const { elements, isWhole } = readElements(text, lists);
  if (!isWhole) return undefined;
  const gtin = elements.get('01');
  if (gtin && !elements.has('240')) elements.set('240', gtin);
  return elements;
}

/** A blurred barcode can pass for another one, but hardly with the right last digit. An empty text has none that is wrong. */
export function hasCheckDigit(gtin: string): boolean {
  const sum = [...gtin].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 1 : 3), 0);
  return sum % 10 === 0;
}

/** Also of a barcode that cannot be read as a whole. It tells the user which one that is, and is never entered. */
export const findGTIN = (text: string, lists: Gs1Lists): string | undefined =>
  readElements(text, lists).elements.get('01');
