/**
 * Brings the database of a customer, as another version of the app has left it, to the tables of this one. What the
 * server does not have is carried over, by the columns that the old and the new table share. All else can be
 * downloaded again, and goes.
 */
import { atomically, inTurn } from './commands.ts';
import { callEngine } from './connection.ts';
import { isDamaged } from './DatabaseError.ts';
import { type CustomerTable, createTable, customerTableNames, customerTables } from './schema/tables.ts';
import { unsent, unsentByItself } from './unsentCases.ts';

const unsentTables = Object.keys(unsent) as (keyof typeof unsent)[];

const kept = (table: CustomerTable) => `kept_${table}`;

/** The first column of the rows. */
async function read(sql: string, ...values: readonly string[]): Promise<unknown[]> {
  return (await callEngine('run', 'customer', sql, values)).rows.map(([value]) => value);
}

async function run(statements: readonly string[]): Promise<void> {
  for (const sql of statements) await callEngine('run', 'customer', sql, []);
}

const tablesInFile = () =>
  read("SELECT name FROM sqlite_schema WHERE type = 'table' AND substr(name, 1, 7) <> 'sqlite_'");

/** A file that nobody can read any more holds nothing. */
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

/** Of any user of the customer whose database is open. */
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
  // Which rows are unsent depends on several tables, and the other version may lack one of them.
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
 * For work that has its turn at the customer's database. Removes a file without unsent work, and resolves with true
 * when the file stays. When it rejects, the file is as it was.
 */
export async function renewTables(file: string): Promise<boolean> {
  const isKept = await holdsUnsentWork(file);
  if (isKept) await atomically('customer', renewAll);
  else await callEngine('removeFile', file);
  return isKept;
}
