/** Amounts of money, as they are typed, and as the app itself writes them: "$ 1,234.50". */

/**
 * A comma is a decimal point. Behind one with three digits, nobody could tell which of the two is meant, unless cents
 * follow. More digits in a row are a barcode.
 */
const typed = String.raw`\d{0,9}(?:[.,]\d{0,2})?`;
const grouped = String.raw`\d{1,3}(?:,\d{3})+\.\d{2}`;
const before = String.raw`(?:\p{Sc} ?|[^\d\s,-]{1,4} )?`;
const after = String.raw`(?: ?\p{Sc}| [^\d\s,-]{1,4})?`;
const amount = new RegExp(`^${before}(?=.?\\d)(?:(${typed})|(${grouped}))${after}$`, 'u');

/** Nothing for a text that is no amount, such as a scanned barcode. */
export function readAmount(text: string): number | undefined {
  const [, simple, withGroups] = amount.exec(text) ?? [];
  if (withGroups !== undefined) return Number(withGroups.replaceAll(',', ''));
  return simple === undefined ? undefined : Number(simple.replace(',', '.'));
}
