/** The app packs records into texts: "||" between the fields of one, "~~" between records. */

export const fieldSeparator = '||';
const recordSeparator = '~~';

export function pack(
  records: readonly (readonly (string | number)[])[],
  separator = recordSeparator,
): string {
  return records.map((fields) => fields.join(fieldSeparator)).join(separator);
}

/** "null" and "undefined" stand for an empty field. */
export function unpackFields(record: string): string[] {
  return record
    .split(fieldSeparator)
    .map((field) => (field === 'null' || field === 'undefined' ? '' : field));
}

export function unpack(text: string, separator = recordSeparator): string[][] {
  return text.split(separator).filter(Boolean).map(unpackFields);
}

/** Pictures arrive as base64 text that was encoded once more for an address. */
export function decodePicture(text: string): Buffer {
  return Buffer.from(decodeURIComponent(text), 'base64');
}
