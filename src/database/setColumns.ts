import type { SqlValue } from './commands.ts';
import { type CustomerTable, columnNames } from './schema/tables.ts';

/**
 * Returns the part of an UPDATE that sets the fields of `changes`, for example `"a" = ?, "b" = ?`, and the values to
 * bind. Throws if the table does not have one of the columns, so that no other text gets into the statement.
 */
export function setColumns(
  table: CustomerTable,
  changes: Readonly<Record<string, SqlValue>>,
): { sql: string; values: SqlValue[] } {
  const columns = columnNames(table);
  const names = Object.keys(changes);
  const unknown = names.find((name) => !columns.includes(name));
  if (unknown !== undefined) throw new Error(`${table} has no column ${unknown}.`);
  return { sql: names.map((name) => `"${name}" = ?`).join(', '), values: Object.values(changes) };
}
