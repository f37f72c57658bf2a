/**
 * Opens the local databases when the app starts. If the data are from another app version, or if the tables differ from
 * the tables of this build, keeps only unsent work. All other data can be downloaded again.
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
  /** The data on the device are from this version. */
  | 'ready'
  /** This is the first start of the app, or of a new version. Only the list of customers and unsent work are stored. */
  | 'wiped'
  /** The databases cannot be read, and the user has been told. Nothing was deleted, and the sign-in may still work. */
  | 'unreadable'
  /** Another tab has opened the databases. This tab must not change the databases or local storage. */
  | 'openElsewhere';

/** Returns undefined if no version was ever stored. */
async function readStoredVersion(): Promise<string | undefined> {
  await inTurn('default', () => callEngine('openFile', 'default', defaultDatabase));
  const findTable = "SELECT name FROM sqlite_schema WHERE type = 'table' AND name = 'appversion'";
  if ((await executeReader('default', findTable)).length === 0) return undefined;
  const rows = await executeReader<{ version: string }>('default', 'SELECT version FROM appversion');
  return rows.at(-1)?.version;
}

/**
 * Deletes everything except for unsent work. The new version is stored last, so that an interrupted deletion is
 * repeated at the next start.
 */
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

/** Deletes the stored version, so that the next start wipes the data. */
export async function wipeAtNextStart(): Promise<void> {
  await executeNonQuery('default', 'DELETE FROM appversion');
}

/**
 * True if a table in any customer's database differs from its definition in this build. The file of the selected
 * customer is checked last, because the last file stays open and is needed for the sign-in.
 */
async function haveOtherTables(): Promise<boolean> {
  if (checkedTables.areOfThisBuild()) return false;
  const selected = databaseName(customers.getSelected());
  const files = (await customerFiles()).sort((a, b) => Number(a === selected) - Number(b === selected));
  let areAllRead = true;
  for (const file of files) {
    try {
      if (await inTurn('customer', () => hasOtherTables(file))) return true;
    } catch {
      // Ignore a file that cannot be read, but check all files again at the next start.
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

/** Never rejects, so that the user reaches the sign-in page even if the data cannot be read. */
export async function startDatabases(): Promise<StartOutcome> {
  keepStorage().catch(log);
  try {
    const storedVersion = await readStoredVersion().catch((error: DatabaseError) => {
      // The first read can fail on a device that is just waking up.
      if (error.code === 'openElsewhere') throw error;
      return readStoredVersion();
    });
    if (storedVersion === version) {
      if (!(await haveOtherTables())) {
        await openSelectedCustomer();
        return 'ready';
      }
      // If the app is closed during the wipe, the next start then repeats the wipe, even if the tables are already new.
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
