/** Deletes the local data, so that the app starts as if it had just been installed. */
import { localEntries } from '../platform/localStorage.ts';
import { executeTransaction, inTurn, type Statement } from './commands.ts';
import { callEngine } from './connection.ts';
import { customerFiles } from './customerDatabase.ts';
import { currentSession } from './session/currentSession.ts';
import { owedSignOutKey } from './session/customers.ts';
import { setUp } from './session/setUp.ts';

async function removeCustomerFiles(): Promise<void> {
  await inTurn('customer', async () => {
    for (const file of await customerFiles()) await callEngine('removeFile', file);
  });
}

/**
 * Deletes the databases of all customers, including unsent work, and the stored app version, so that the next start
 * creates all tables again.
 */
export async function clearDatabase(): Promise<void> {
  const { customer } = currentSession.select();
  const ofCustomer = (table: string): Statement => ({
    sql: `DELETE FROM ${table} WHERE customer = ?`,
    values: [customer],
  });
  await Promise.all([
    executeTransaction('default', [
      ofCustomer('customers'),
      ofCustomer('ssodata'),
      { sql: 'DELETE FROM appversion' },
    ]),
    removeCustomerFiles(),
  ]);
}

/**
 * Keeps two kinds of entries that do not depend on the app version: whether the user works off line, and the sign-on
 * pages from which a user still has to be signed out.
 */
export function clearLocalStorage(): void {
  const appMode = setUp.get()?.appMode;
  const owed = localEntries.keys().filter((key) => key.startsWith(owedSignOutKey));
  const kept = owed.map((key) => [key, localEntries.getItem(key) ?? ''] as const);
  localEntries.clear();
  for (const [key, value] of kept) localEntries.setItem(key, value);
  if (appMode === 'offLine') setUp.change({ appMode });
}
