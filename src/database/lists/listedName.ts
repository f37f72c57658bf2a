import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';

/** Returns the name of an entry, or undefined if the entry is not stored. The name is the same in all branches. */
export async function selectName(
  table: 'addresses' | 'shippingMethods' | 'loanerBankShippingMethods',
  userId: Id,
  id: Id,
): Promise<string | undefined> {
  const sql = `SELECT name FROM ${table} WHERE userId = ? AND id = ? LIMIT 1`;
  const [entry] = await executeReader<{ name: string | null }>('customer', sql, [userId, id]);
  return entry?.name ?? undefined;
}
