/**
 * How many entries of a list the user has, counted as the server counts them, so that both numbers can be
 * compared.
 */
import type { Id } from '../core/id.ts';
import { executeReader } from './commands.ts';
import type { CustomerTable } from './schema/tables.ts';
import { borderId, unsent, upperBorderId } from './unsentCases.ts';

/** An id that stands in several rows counts once. In all other tables each row counts. */
const entries: Partial<Record<CustomerTable, string>> = {
  hospitals: 'DISTINCT id',
  physicians: 'DISTINCT id',
  procedures: 'DISTINCT id',
  productSystems: 'DISTINCT id',
  prodSystemCats: 'DISTINCT id',
  assignedKits: 'DISTINCT id',
  kitItems: "DISTINCT nullif(id, '')",
  // The server does not have the cases that were made on the device.
  caseHeaders: `CASE WHEN id <= ${borderId} OR id >= ${upperBorderId} THEN id END`,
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
 * How many of these entries the user has only for cases that are unsent. The server counts them or not: such a case
 * may lie on other days than those asked for, or have been given to somebody else.
 */
export async function countUnsent(
  table: 'caseHeaders' | 'assignedKits' | 'kitItems',
  userId: Id,
): Promise<number> {
  const sent = await count(table, userId, `AND NOT (${unsent[table]})`);
  return (await count(table, userId)) - sent;
}
