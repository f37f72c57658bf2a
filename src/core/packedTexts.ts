/** Lists that the server sends, and the tables keep, as one text: "||" stands between the fields of a record. */

/** Between two records stands "~~", in some lists ",". An empty or missing text holds no record. */
export function unpackRecords(text: string | null | undefined, separator: '~~' | ',' = '~~'): string[][] {
  return (text ?? '')
    .split(separator)
    .filter(Boolean)
    .map((record) => record.split('||'));
}
