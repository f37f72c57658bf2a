/**
 * A condition over a list of ids of any length. The list is bound as one value:
 * `WHERE id IN (SELECT value FROM json_each(?))`, with `idList(ids)` for the "?". A text of ids joined by ",", as
 * the tables hold them, serves as well; an empty or missing list matches no row.
 */
export function idList(ids: string | number | readonly (string | number)[] | null | undefined): string {
  const list = Array.isArray(ids) ? ids : String(ids ?? '').split(',');
  return JSON.stringify(list.map((id) => String(id).trim()).filter((id) => id !== ''));
}

/** The same for a column that holds ids joined by ",": `id IN (SELECT value FROM json_each(${storedIds('ids')}))`. */
export function storedIds(column: string): string {
  return `'["' || replace(replace(${column}, ' ', ''), ',', '","') || '"]'`;
}
