/** Reads packed texts: lists that are sent and stored as one text. "a||b~~c||d" contains two records of two fields. */

/** Returns the fields of each record. Some lists separate records by ",". An empty or missing text has no records. */
export function unpackRecords(text: string | null | undefined, separator: '~~' | ',' = '~~'): string[][] {
  return (text ?? '')
    .split(separator)
    .filter(Boolean)
    .map((record) => record.split('||'));
}
