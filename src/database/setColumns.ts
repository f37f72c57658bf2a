import type { SqlValue } from './commands.ts';
import { type CustomerTable, columnNames } from './schema/tables.ts';

/**
 * The part of an UPDATE that sets the columns which a record names: "a = ?, b = ?", and its values. Names never
 * get into a statement unless the table has them.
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
