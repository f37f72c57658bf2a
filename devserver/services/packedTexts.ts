/** Reads and writes packed texts, in which the app sends records: "||" separates fields, and "~~" separates records. */

export const fieldSeparator = '||';
const recordSeparator = '~~';

export function pack(
  records: readonly (readonly (string | number)[])[],
  separator = recordSeparator,
): string {
  return records.map((fields) => fields.join(fieldSeparator)).join(separator);
}

/** Returns the fields of a record. "null" and "undefined" become empty texts. */
export function unpackFields(record: string): string[] {
  return record
    .split(fieldSeparator)
    .map((field) => (field === 'null' || field === 'undefined' ? '' : field));
}

export function unpack(text: string, separator = recordSeparator): string[][] {
  return text.split(separator).filter(Boolean).map(unpackFields);
}

/** Returns the bytes of a picture, which the app sends as base64 text in URL encoding. */
export function decodePicture(text: string): Buffer {
  return Buffer.from(decodeURIComponent(text), 'base64');
}
