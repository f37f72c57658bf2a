/**
 * Converts a customer's database from another version of the app to the tables of this version. Unsent rows are copied,
 * with the columns that both versions have. All other rows are deleted, because they can be downloaded again.
 */
import { atomically, inTurn } from './commands.ts';
import { callEngine } from './connection.ts';
import { isDamaged } from './DatabaseError.ts';
import { type CustomerTable, createTable, customerTableNames, customerTables } from './schema/tables.ts';
import { unsent, unsentByItself } from './unsentCases.ts';

const unsentTables = Object.keys(unsent) as (keyof typeof unsent)[];

const kept = (table: CustomerTable) => `kept_${table}`;

/** Returns the first column of the result. */
async function read(sql: string, ...values: readonly string[]): Promise<unknown[]> {
  return (await callEngine('run', 'customer', sql, values)).rows.map(([value]) => value);
}

async function run(statements: readonly string[]): Promise<void> {
  for (const sql of statements) await callEngine('run', 'customer', sql, []);
}

const tablesInFile = () =>
  read("SELECT name FROM sqlite_schema WHERE type = 'table' AND substr(name, 1, 7) <> 'sqlite_'");

/** True if the file contains unsent work. A damaged file, which no version of the app can read, counts as empty. */
async function holdsUnsentWork(file: string): Promise<boolean> {
  try {
    await callEngine('openFile', 'customer', file);
    return await findUnsentWork();
  } catch (error) {
    if (isDamaged(error)) return false;
    throw error;
  }
}

async function findUnsentWork(): Promise<boolean> {
  const tables = await tablesInFile();
  for (const [table, condition] of Object.entries(unsentByItself)) {
    if (!tables.includes(table)) continue;
    const found = await read(`SELECT 1 FROM ${table} WHERE ${condition} LIMIT 1`);
    if (found.length > 0) return true;
  }
  return false;
}

/** True if any user of the open customer database has unsent work. */
export const hasUnsentWork = (): Promise<boolean> => inTurn('customer', findUnsentWork);

async function takeBack(table: CustomerTable): Promise<void> {
  const columns = 'SELECT name FROM pragma_table_info(?)';
  const old = await read(columns, kept(table));
  const common = (await read(columns, table)).filter((name) => old.includes(name)).map((name) => `"${name}"`);
  await run([
    `INSERT INTO ${table} (${common}) SELECT ${common} FROM ${kept(table)}`,
    `DROP TABLE ${kept(table)}`,
  ]);
}

async function renewAll(): Promise<void> {
  // Create missing tables first, because the conditions in `unsent` read several tables.
  await run(unsentTables.map((table) => customerTables[table]));
  const old = await tablesInFile();
  await run(
    unsentTables.map(
      (table) => `CREATE TABLE ${kept(table)} AS SELECT * FROM ${table} WHERE ${unsent[table]}`,
    ),
  );
  await run(old.map((name) => `DROP TABLE "${name}"`));
  await run(customerTableNames.flatMap(createTable).map(({ sql }) => sql));
  for (const table of unsentTables) await takeBack(table);
}

/**
 * If the file contains unsent work, converts its tables. Otherwise deletes the file. Resolves with true if the file was
 * kept. If the promise rejects, the file is unchanged. Call this only inside `inTurn`.
 */
export async function renewTables(file: string): Promise<boolean> {
  const isKept = await holdsUnsentWork(file);
  if (isKept) await atomically('customer', renewAll);
  else await callEngine('removeFile', file);
  return isKept;
}
