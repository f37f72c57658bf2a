/** Each customer has a database of its own, all with the same tables. Signing in opens it. */
import { errorAlert } from '../core/dialogs.ts';
import { version } from '../core/version.ts';
import { inTurn, runTransaction } from './commands.ts';
import { callEngine } from './connection.ts';
import type { DatabaseError } from './DatabaseError.ts';
import { asDatabaseError } from './engine.ts';
import { hasOtherTables } from './otherTables.ts';
import { renewTables } from './renewTables.ts';
import { defaultDatabase } from './schema/defaultTables.ts';
import { createTable, customerTableNames } from './schema/tables.ts';
import { versionSchema } from './versionSchema.ts';

/** The files of all customers who have signed in on this device. */
export async function customerFiles(): Promise<string[]> {
  return (await callEngine('fileNames')).filter((file) => file !== defaultDatabase);
}

/** The name of the customer's database, which is also that of its file. */
export function databaseName(customer: string): string {
  return customer.replace(/\W/g, '_');
}

let openName = '';

/**
 * A download that outlives its user's session must not store its cases with another customer. Rejects through the
 * caller when the customer's database is no longer the open one.
 */
export function requireOpen(customer: string): void {
  if (databaseName(customer) !== openName) throw new Error(`The database of ${customer} is not open.`);
}

/**
 * Opens the customer's database in place of the one before. What is asked of the database afterwards finds all
 * its tables, without waiting for this. Tables of another build of the app are made anew, and keep unsent work
 * alone. Resolves with the failure, of which the user has been told.
 */
export async function createCustomer(customer: string): Promise<DatabaseError | undefined> {
  const name = databaseName(customer);
  openName = name;
  let number = 1015;
  try {
    await inTurn('customer', async () => {
      const storedVersion = versionSchema.get(name);
      const isOfOther = storedVersion !== null && storedVersion !== version;
      if (isOfOther || (await hasOtherTables(name))) await renewTables(name);
      await callEngine('openFile', 'customer', name);
      number = 1014;
      await runTransaction('customer', customerTableNames.flatMap(createTable));
      // Not before the tables are there, so that a failure is made good at the next opening.
      versionSchema.set(name, version);
    });
    return undefined;
  } catch (error) {
    const failure = asDatabaseError(error);
    const { message } = failure;
    await errorAlert(number, number === 1014 ? message : `Unknown error ${message}.`);
    return failure;
  }
}
