/** Reads amounts of money that users have typed ("12,5") or the app has formatted ("$ 1,234.50"). */

/**
 * A single comma is the decimal point: "12,5" is 12.5. "1,234" is refused, because it could mean 1.234 or 1234. Numbers
 * with more than nine digits are refused, because they are probably scanned barcodes.
 */
const typed = String.raw`\d{0,9}(?:[.,]\d{0,2})?`;
const grouped = String.raw`\d{1,3}(?:,\d{3})+\.\d{2}`;
const before = String.raw`(?:\p{Sc} ?|[^\d\s,-]{1,4} )?`;
const after = String.raw`(?: ?\p{Sc}| [^\d\s,-]{1,4})?`;
const amount = new RegExp(`^${before}(?=.?\\d)(?:(${typed})|(${grouped}))${after}$`, 'u');

/** Returns the amount as a number, or undefined for any other text. */
export function readAmount(text: string): number | undefined {
  const [, simple, withGroups] = amount.exec(text) ?? [];
  if (withGroups !== undefined) return Number(withGroups.replaceAll(',', ''));
  return simple === undefined ? undefined : Number(simple.replace(',', '.'));
}
