/** Converts texts, numbers and packed lists to the form in which they are shown, sent or stored. */

/** Replaces "{0}" by the first value, "{1}" by the second, and so on. Placeholders without a value are not replaced. */
export function format(pattern: string, ...values: readonly unknown[]): string {
  return pattern.replace(/\{(\d+)\}/g, (placeholder, number) =>
    Number(number) < values.length ? String(values[Number(number)]) : placeholder,
  );
}

/** True for a missing value, a blank text, the number 0 and false, but not for the text "0". */
export function isNullOrEmpty(value: unknown): boolean {
  return typeof value === 'string' ? value.trim() === '' : !value;
}

/** Cuts a long text at a blank, and adds "…". Returns a blank for an empty text, so that the row keeps its height. */
export function character_limiter_ellipsis(text: string | null | undefined, limit = 500): string {
  if (!text) return ' ';
  const plain = text.replaceAll('&nbsp;', ' ').replace(/\s+/g, ' ');
  const length = limit || 500;
  if (plain.length <= length) return plain;
  const start = plain.slice(0, length);
  return `${start.includes(' ') ? start.slice(0, start.lastIndexOf(' ')) : start}\u2026`;
}

const amount = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Formats an amount as "1,234.50" in every language, or as "0.00" if the value is not a number. */
export function number_to_currency(value: unknown): string {
  const number = Number(value);
  return `${number < 0 ? '-' : ''}${amount.format(Number.isFinite(number) ? Math.abs(number) : 0)}`;
}

/**
 * Returns the beginning of a note as one line. A shortened note ends with "…". Otherwise users could take "28 and 3"
 * for the whole note "28 and 32".
 */
export function beginningOf(note: string, length = 26): string {
  const line = note.replace(/\s+/g, ' ').trim();
  return line.length > length ? `${line.slice(0, length).trimEnd()}\u2026` : line;
}

/**
 * Converts a decimal RFID number, which may be too long for `Number`, to hexadecimal. Returns any other text unchanged.
 */
export function decimalTohexdecimal<Text extends string | null | undefined>(text: Text): Text | string {
  return text && /^\d+$/.test(text) ? BigInt(text).toString(16) : text;
}

const rfidNumber = /^(?:\d+|0x[\da-f]+)$/i;

/**
 * Returns an RFID number in the form in which it is stored. Decimal numbers, and numbers that begin with "0x", are
 * stored as entered. Other hexadecimal numbers are converted: "1F" becomes "31". Returns undefined if the text is not a
 * number.
 */
export function readRFID(text: string): string | undefined {
  if (rfidNumber.test(text)) return text;
  return /^[\da-f]+$/i.test(text) ? BigInt(`0x${text}`).toString() : undefined;
}

/** True if both numbers belong to the same RFID tag. Each number can be decimal, or hexadecimal with "0x". */
export function isSameRFID(one: string, other: string): boolean {
  const areNumbers = rfidNumber.test(one) && rfidNumber.test(other);
  return areNumbers ? BigInt(one) === BigInt(other) : one === other;
}

/** Returns the items of a list such as "3,5,8", without empty items and duplicates. */
export function cleanCSV(text: string | null | undefined): string[] {
  return [...new Set((text ?? '').split(',').filter((item) => item !== ''))];
}

/** Converts the POs of a case to the form in which they are sent: `"9||A1","83||B2"` becomes `9||A1~83||B2`. */
export function multiPOsFormat(text: string | null | undefined): string {
  return (text ?? '').replaceAll('","', '~').replaceAll('"', '');
}

export function substitudeAmpersands(text: string | null | undefined): string {
  return (text ?? '').replaceAll('&', ',');
}
