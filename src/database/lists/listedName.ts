import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';

/** The name of an entry, whichever branch or representative it is for; nothing when the device does not know it. */
export async function selectName(
  table: 'addresses' | 'shippingMethods' | 'loanerBankShippingMethods',
  userId: Id,
  id: Id,
): Promise<string | undefined> {
  const sql = `SELECT name FROM ${table} WHERE userId = ? AND id = ? LIMIT 1`;
  const [entry] = await executeReader<{ name: string | null }>('customer', sql, [userId, id]);
  return entry?.name ?? undefined;
}
