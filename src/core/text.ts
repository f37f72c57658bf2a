/** Converts texts, numbers and packed lists into the form in which they are shown, sent or stored. */

/** Replaces "{0}", "{1}" and so on by the values, which are inserted unchanged. A placeholder without a value stays. */
export function format(pattern: string, ...values: readonly unknown[]): string {
  return pattern.replace(/\{(\d+)\}/g, (placeholder, number) =>
    Number(number) < values.length ? String(values[Number(number)]) : placeholder,
  );
}

/** True also for the number 0 and for false, but not for the text "0". */
export function isNullOrEmpty(value: unknown): boolean {
  return typeof value === 'string' ? value.trim() === '' : !value;
}

/** Shortens a text at a blank. Returns one blank for an empty text, so that its row keeps its height. */
export function character_limiter_ellipsis(text: string | null | undefined, limit = 500): string {
  if (!text) return ' ';
  const plain = text.replaceAll('&nbsp;', ' ').replace(/\s+/g, ' ');
  const length = limit || 500;
  if (plain.length <= length) return plain;
  const start = plain.slice(0, length);
  return `${start.includes(' ') ? start.slice(0, start.lastIndexOf(' ')) : start}\u2026`;
}

const amount = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Formats an amount as "1,234.50", in every language. Returns "0.00" if the value is not a number. */
export function number_to_currency(value: unknown): string {
  const number = Number(value);
  return `${number < 0 ? '-' : ''}${amount.format(Number.isFinite(number) ? Math.abs(number) : 0)}`;
}

/** Returns the start of a note in one line. "…" marks a cut, because "28 and 32" cut to "28 and 3" would mislead. */
export function beginningOf(note: string, length = 26): string {
  const line = note.replace(/\s+/g, ' ').trim();
  return line.length > length ? `${line.slice(0, length).trimEnd()}\u2026` : line;
}

/** Converts a decimal integer to hexadecimal. Other texts stay unchanged. RFID numbers are too long for `Number`. */
export function decimalTohexdecimal<Text extends string | null | undefined>(text: Text): Text | string {
  return text && /^\d+$/.test(text) ? BigInt(text).toString(16) : text;
}

const rfidNumber = /^(?:\d+|0x[\da-f]+)$/i;

/**
 * Returns an entered RFID number as it is stored. Digits, and numbers that begin with "0x", stay as typed. Other
 * hexadecimal numbers become decimal: "1F" is stored as "31". Returns undefined if the text is not a number.
 */
export function readRFID(text: string): string | undefined {
  if (rfidNumber.test(text)) return text;
  return /^[\da-f]+$/i.test(text) ? BigInt(`0x${text}`).toString() : undefined;
}

/** Compares two RFID numbers. Each may be decimal or hexadecimal. */
export function isSameRFID(one: string, other: string): boolean {
  const areNumbers = rfidNumber.test(one) && rfidNumber.test(other);
  return areNumbers ? BigInt(one) === BigInt(other) : one === other;
}

/** Returns the items of a list joined by ",", without empty items and duplicates. */
export function cleanCSV(text: string | null | undefined): string[] {
  return [...new Set((text ?? '').split(',').filter((item) => item !== ''))];
}

/** Converts a list of PO numbers to the form in which it is sent with a case: `"A1","B2"` becomes `A1~B2`. */
export function multiPOsFormat(text: string | null | undefined): string {
  return (text ?? '').replaceAll('","', '~').replaceAll('"', '');
}

export function substitudeAmpersands(text: string | null | undefined): string {
  return (text ?? '').replaceAll('&', ',');
}
