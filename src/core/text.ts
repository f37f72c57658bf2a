/** Turns texts, numbers and lists in text form into the form in which they are shown, sent or stored. */

/** Fills "{0}", "{1}" and so on; a placeholder without a value stays. Values are inserted as they are. */
export function format(pattern: string, ...values: readonly unknown[]): string {
  return pattern.replace(/\{(\d+)\}/g, (placeholder, number) =>
    Number(number) < values.length ? String(values[Number(number)]) : placeholder,
  );
}

/** The number 0 and false count as empty too, the text "0" does not. */
export function isNullOrEmpty(value: unknown): boolean {
  return typeof value === 'string' ? value.trim() === '' : !value;
}

/** Shortens a text at a blank. An empty text gives one blank, which keeps the height of its row. */
export function character_limiter_ellipsis(text: string | null | undefined, limit = 500): string {
  if (!text) return ' ';
  const plain = text.replaceAll('&nbsp;', ' ').replace(/\s+/g, ' ');
  const length = limit || 500;
  if (plain.length <= length) return plain;
  const start = plain.slice(0, length);
  return `${start.includes(' ') ? start.slice(0, start.lastIndexOf(' ')) : start}\u2026`;
}

const amount = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** The same form for every language; what is not a number gives 0.00. */
export function number_to_currency(value: unknown): string {
  const number = Number(value);
  return `${number < 0 ? '-' : ''}${amount.format(Number.isFinite(number) ? Math.abs(number) : 0)}`;
}

/** The beginning of a note in one line. Where letters are left out, the user must see it: "28 and 3" is another size. */
export function beginningOf(note: string, length = 26): string {
  const line = note.replace(/\s+/g, ' ').trim();
  return line.length > length ? `${line.slice(0, length).trimEnd()}\u2026` : line;
}

/** RFID numbers are longer than a number can hold exactly. What is not a decimal integer stays as it is. */
export function decimalTohexdecimal<Text extends string | null | undefined>(text: Text): Text | string {
  return text && /^\d+$/.test(text) ? BigInt(text).toString(16) : text;
}

const rfidNumber = /^(?:\d+|0x[\da-f]+)$/i;

/**
 * The form in which an entered RFID is stored: decimal, or as typed where it begins with "0x". Only plain digits are
 * decimal already. Nothing when the text is no number.
 */
export function readRFID(text: string): string | undefined {
  if (rfidNumber.test(text)) return text;
  return /^[\da-f]+$/i.test(text) ? BigInt(`0x${text}`).toString() : undefined;
}

/** One number can be stored in either notation. */
export function isSameRFID(one: string, other: string): boolean {
  const areNumbers = rfidNumber.test(one) && rfidNumber.test(other);
  return areNumbers ? BigInt(one) === BigInt(other) : one === other;
}

/** The items of a list joined by ",", each once, without the empty ones. */
export function cleanCSV(text: string | null | undefined): string[] {
  return [...new Set((text ?? '').split(',').filter((item) => item !== ''))];
}

/** A list of quoted PO numbers in the form in which a case carries it, joined by "~". */
export function multiPOsFormat(text: string | null | undefined): string {
  return (text ?? '').replaceAll('","', '~').replaceAll('"', '');
}

export function substitudeAmpersands(text: string | null | undefined): string {
  return (text ?? '').replaceAll('&', ',');
}
