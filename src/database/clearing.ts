/** Empties the local databases: for fresh data, or for a device as on its first day. */
import { localEntries } from '../platform/localStorage.ts';
import { executeTransaction, inTurn, type Statement } from './commands.ts';
import { callEngine } from './connection.ts';
import { customerFiles } from './customerDatabase.ts';
import { type CustomerTable, customerTableNames } from './schema/tables.ts';
import { currentSession } from './session/currentSession.ts';
import { unsent } from './unsentCases.ts';

/** Without these nobody could go on working until the next sign-in. */
const sessionTables: readonly CustomerTable[] = ['login', 'settings'];

function clearDownloads(): Promise<void> {
  const conditions: Partial<Record<CustomerTable, string>> = unsent;
  const tables = customerTableNames.filter((table) => !sessionTables.includes(table));
  return executeTransaction(
    'customer',
    tables.map((table) => {
      const condition = conditions[table];
      return { sql: `DELETE FROM ${table}${condition ? ` WHERE NOT (${condition})` : ''}` };
    }),
  );
}

async function removeCustomerFiles(): Promise<void> {
  await inTurn('customer', async () => {
    for (const file of await customerFiles()) await callEngine('removeFile', file);
  });
}

async function clearEverything(): Promise<void> {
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
 * With the session, the data of every customer go, unsent work too, and the next start begins afresh. Without it,
 * what can be downloaded again goes, of all users; the session and all unsent work stay.
 */
export async function clearDatabase(deleteCurrentSession: boolean): Promise<void> {
  await (deleteCurrentSession ? clearEverything() : clearDownloads());
}

export function clearLocalStorage(): void {
  localEntries.clear();
}
