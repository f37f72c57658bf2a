/** Opens the databases of the customers. Each customer has a separate database, and all have the same tables. */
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

export async function customerFiles(): Promise<string[]> {
  return (await callEngine('fileNames')).filter((file) => file !== defaultDatabase);
}

/** The result is also the name of the database file. */
export function databaseName(customer: string): string {
  return customer.replace(/\W/g, '_');
}

let openName = '';

/**
 * Throws if the customer's database is not open any more. Call this before storing a reply from the server, because a
 * user of another customer may have signed in since the request.
 */
export function requireOpen(customer: string): void {
  if (databaseName(customer) !== openName) throw new Error(`The database of ${customer} is not open.`);
}

/**
 * Opens the customer's database, and closes the database that was open before. Callers do not need to wait, because all
 * later calls run after the tables were created. Tables from another build of the app are created again, and only their
 * unsent rows are kept. If this fails, shows the error to the user and resolves with the error.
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
      // Set the version last, so that a failed attempt is repeated at the next opening.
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
