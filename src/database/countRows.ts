/** Counts the entries of a user's list in the same way as the server, so that the app can compare both numbers. */
import type { Id } from '../core/id.ts';
import { executeReader } from './commands.ts';
import type { CustomerTable } from './schema/tables.ts';
import { borderId, unsent, upperBorderId } from './unsentCases.ts';

/**
 * What is counted in these tables. For example, a hospital with several rows is counted once. In all other tables, each
 * row is counted.
 */
const entries: Partial<Record<CustomerTable, string>> = {
  hospitals: 'DISTINCT id',
  physicians: 'DISTINCT id',
  procedures: 'DISTINCT id',
  productSystems: 'DISTINCT id',
  prodSystemCats: 'DISTINCT id',
  assignedKits: 'DISTINCT id',
  kitItems: "DISTINCT nullif(id, '')",
  // The server does not have cases with a local id, and does not list cases that were only sent for a kit check.
  caseHeaders: `CASE WHEN (id <= ${borderId} OR id >= ${upperBorderId})
    AND (userId, id) NOT IN (SELECT userId, id FROM caseDetailFull WHERE isConfirmed = 0) THEN id END`,
  // The app itself adds the code 0.
  priceExceptionCodes: 'nullif(id, 0)',
};

async function count(table: CustomerTable, userId: Id, condition = ''): Promise<number> {
  const sql = `SELECT count(${entries[table] ?? '*'}) AS count FROM ${table} WHERE userId = ? ${condition}`;
  const [row] = await executeReader<{ count: number }>('customer', sql, [userId]);
  return row?.count ?? 0;
}

export const countRows = (table: CustomerTable, userId: Id): Promise<number> => count(table, userId);

/**
 * Counts the entries that belong to unsent cases. The server's own count can lack these entries, for example because
 * the office has given the case to another user, or has moved the case to a day that is not downloaded.
 */
export async function countUnsent(
  table: 'caseHeaders' | 'assignedKits' | 'kitItems',
  userId: Id,
): Promise<number> {
  const sent = await count(table, userId, `AND NOT (${unsent[table]})`);
  return (await count(table, userId)) - sent;
}
