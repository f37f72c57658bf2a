/** Turns texts, numbers and lists in text form into the form in which they are shown, sent or stored. */

/** Fills "{0}", "{1}" and so on; a placeholder without a value stays. Values are inserted as they are. */
export function format(pattern: string, ...values: readonly unknown[]): string {
  return pattern.replace(/\{(\d+)\}/g, (placeholder, number) =>
    Number(number) < values.length ? String(values[Number(number)]) : placeholder,
  );
}

/** The pattern is a regular expression; the replacement is inserted as it is. */
export function replaceAll(text: string, pattern: string, replacement: string): string {
  return text.replace(new RegExp(pattern, 'g'), () => replacement);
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

/** Reads only digits and points, so a sign is lost; nothing to read gives no value. */
export function currency_to_float(text: unknown): number | undefined {
  return isNullOrEmpty(text) ? undefined : Number(String(text).replace(/[^\d.]/g, ''));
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

const letter = 'a-z\\u00A0-\\uD7FF\\uF900-\\uFDCF\\uFDF0-\\uFFEF';
const userCharacter = `(?:[${letter}\\d\\-._~!$&'()*+,;=:]|%[\\da-f]{2})`;
const segmentCharacter = `(?:${userCharacter}|@)`;
const byte = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)';
const inLabel = `[${letter}\\d\\-._~]*`;
// A label may hold points itself, so all labels but the last are read as one.
const domain = `[${letter}\\d](?:${inLabel}[${letter}\\d])?\\.[${letter}](?:${inLabel}[${letter}])?\\.?`;
const url = new RegExp(
  `^(?:https?|s?ftp)://(?:${userCharacter}*@)?(?:${byte}(?:\\.${byte}){3}|${domain})(?::\\d*)?` +
    `(?:/(?:${segmentCharacter}(?:${segmentCharacter}|/)*)?)?` +
    `(?:\\?(?:${segmentCharacter}|[/?\\uE000-\\uF8FF])*)?(?:#(?:${segmentCharacter}|[/?])*)?$`,
  'i',
);

export function isUrlValid(text: string): boolean {
  return url.test(text);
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

/** A random id that looks like a UUID. */
export function guid(): string {
  const runs = [...crypto.getRandomValues(new Uint16Array(8))].map((run) =>
    run.toString(16).padStart(4, '0'),
  );
  const [a, b, c, d, e, ...rest] = runs;
  return `${a}${b}-${c}-${d}-${e}-${rest.join('')}`;
}

/**
 * The lines of a long name in a pick list. Blanks do not count towards the length of a line, and a word that is
 * longer than a line has one of its own.
 */
export function wrapLongTextRow(rowLength: number, text: string): string[] {
  const lines: string[] = [];
  let line: string[] = [];
  let letters = 0;
  for (const word of text.split(' ')) {
    if (line.length > 0 && letters + word.length > rowLength) {
      lines.push(line.join(' '));
      line = [];
      letters = 0;
    }
    line.push(word);
    letters += word.length;
  }
  return [...lines, line.join(' ')];
}
