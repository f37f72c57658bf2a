/**
 * Converts a list of ids to one value, which can be bound in `WHERE id IN (SELECT value FROM json_each(?))`. `ids` can
 * also be a text such as "3,7", because the tables store lists in this form. An empty or missing list matches no row.
 */
export function idList(ids: string | number | readonly (string | number)[] | null | undefined): string {
  const list = Array.isArray(ids) ? ids : String(ids ?? '').split(',');
  return JSON.stringify(list.map((id) => String(id).trim()).filter((id) => id !== ''));
}

/**
 * Returns SQL for the list of ids in a column that contains a text such as "3,7". Example: `id IN (SELECT value FROM
 * json_each(${storedIds('ids')}))`.
 */
export function storedIds(column: string): string {
  return `'["' || replace(replace(${column}, ' ', ''), ',', '","') || '"]'`;
}
