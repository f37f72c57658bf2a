import type { CustomerTable } from './schema/tables.ts';

/** Returns the statement that stores one row and replaces the row with the same key. Bind the values of `columns`. */
export function replaceInto(table: CustomerTable, columns: readonly string[]): string {
  const names = columns.map((column) => `"${column}"`).join(', ');
  return `INSERT OR REPLACE INTO ${table} (${names}) VALUES (${columns.map(() => '?').join(', ')})`;
}
