import type { CustomerTable } from './schema/tables.ts';

/** The statement that stores one row in the place of the row with the same key. It takes the columns' values in order. */
export function replaceInto(table: CustomerTable, columns: readonly string[]): string {
  const names = columns.map((column) => `"${column}"`).join(', ');
  return `INSERT OR REPLACE INTO ${table} (${names}) VALUES (${columns.map(() => '?').join(', ')})`;
}
