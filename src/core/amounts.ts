/** Amounts of money, as they are typed. */

/** A comma is a decimal point. Behind one with three digits, nobody could tell which of the two is meant. */
const amount = /^(?=.*\d)\d{0,6}(?:[.,]\d{0,2})?$/;

/** From 0 to 999999.99; nothing for every other text, such as a scanned barcode. */
export const readAmount = (text: string): number | undefined =>
  amount.test(text) ? Number(text.replace(',', '.')) : undefined;
