/**
 * Opens the local databases when the app starts. Data of another app version, or in other tables than this build
 * makes, are wiped: all comes back from the server. Only what the server does not have is kept.
 */
import { log } from '../core/log.ts';
import { version } from '../core/version.ts';
import { keepStorage } from '../platform/storage.ts';
import { clearLocalStorage } from './clearing.ts';
import { executeNonQuery, executeReader, executeTransaction, inTurn } from './commands.ts';
import { callEngine } from './connection.ts';
import { customerFiles, databaseName } from './customerDatabase.ts';
import { DatabaseError } from './DatabaseError.ts';
import { tellThatDataAreGone, tellThatDataAreSetAside } from './lostStorage.ts';
import { checkedTables, hasOtherTables } from './otherTables.ts';
import { renewTables } from './renewTables.ts';
import { defaultDatabase, defaultTables } from './schema/defaultTables.ts';
import { customers } from './session/customers.ts';
import { newVersion } from './session/newVersion.ts';
import { versionSchema } from './versionSchema.ts';

type StartOutcome =
  /** The data on the device belong to this version. */
  | 'ready'
  /** First start, or the first of another version: nothing is stored but the list of customers and unsent work. */
  | 'wiped'
  /** The user has been told. Nothing was deleted, and signing in may still work. */
  | 'unreadable'
  /** Another tab has the databases; this one must leave them, and local storage, alone. */
  | 'openElsewhere';

/** Nothing when no version has ever been stored. */
async function readStoredVersion(): Promise<string | undefined> {
  await inTurn('default', () => callEngine('openFile', 'default', defaultDatabase));
  const findTable = "SELECT name FROM sqlite_schema WHERE type = 'table' AND name = 'appversion'";
  if ((await executeReader('default', findTable)).length === 0) return undefined;
  const rows = await executeReader<{ version: string }>('default', 'SELECT version FROM appversion');
  return rows.at(-1)?.version;
}

/** The new version is stored last, so that a wipe which was cut off begins again. */
async function wipe(isUpdate: boolean): Promise<void> {
  const files = await customerFiles();
  const kept = await inTurn('customer', async () => {
    const renewed: string[] = [];
    for (const file of files) if (await renewTables(file)) renewed.push(file);
    return renewed;
  });
  if (await callEngine('isBesideAnother', defaultDatabase)) tellThatDataAreSetAside();
  clearLocalStorage();
  if (isUpdate) newVersion.hasBegun();
  for (const file of kept) versionSchema.set(file, version);
  await executeTransaction('default', [
    ...defaultTables.map((sql) => ({ sql })),
    { sql: 'DELETE FROM appversion' },
    { sql: 'INSERT INTO appversion (version) VALUES (?)', values: [version] },
  ]);
}

/** The next start treats the device as one with data of another version. */
export async function wipeAtNextStart(): Promise<void> {
  await executeNonQuery('default', 'DELETE FROM appversion');
}

/** The selected customer's file is looked at last, and so is open already when it is needed. */
async function haveOtherTables(): Promise<boolean> {
  if (checkedTables.areOfThisBuild()) return false;
  const selected = databaseName(customers.getSelected());
  const files = (await customerFiles()).sort((a, b) => Number(a === selected) - Number(b === selected));
  let areAllRead = true;
  for (const file of files) {
    try {
      if (await inTurn('customer', () => hasOtherTables(file))) return true;
    } catch {
      // What cannot be read says nothing of its tables.
      areAllRead = false;
    }
  }
  if (areAllRead) checkedTables.set();
  return false;
}

async function openSelectedCustomer(): Promise<void> {
  const customer = customers.getSelected();
  if (customer) await inTurn('customer', () => callEngine('openFile', 'customer', databaseName(customer)));
}

/** Never rejects: the sign-in page is reached whatever happens to the data. */
export async function startDatabases(): Promise<StartOutcome> {
  keepStorage().catch(log);
  try {
    const storedVersion = await readStoredVersion().catch((error: DatabaseError) => {
      // One failed read, as from a device that is just waking up, is no reason to give anything up.
      if (error.code === 'openElsewhere') throw error;
      return readStoredVersion();
    });
    if (storedVersion === version) {
      if (!(await haveOtherTables())) {
        await openSelectedCustomer();
        return 'ready';
      }
      // A wipe that is cut off leaves some tables new already.
      await wipeAtNextStart();
    }
    await wipe(storedVersion !== undefined);
    return 'wiped';
  } catch (error) {
    if (error instanceof DatabaseError && error.code === 'openElsewhere') return 'openElsewhere';
    tellThatDataAreGone();
    return 'unreadable';
  }
}
