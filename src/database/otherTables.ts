/**
 * Finds tables that another build of the app has made, whatever version number it had: `CREATE … IF NOT EXISTS` leaves
 * those as they are, and then the first statement that names a new column fails.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { localEntries } from '../platform/localStorage.ts';
import { callEngine } from './connection.ts';
import { definitions } from './schema/tables.ts';

/** As SQLite keeps the text. Blanks and comments make no other table; only what is in quotes has to be the same. */
const plain = (sql: string) =>
  sql.replace(' IF NOT EXISTS', '').replace(/('[^']*')|--.*|\/\*[\s\S]*?\*\/|\s+/g, '$1');

const expected = new Map(definitions.map((sql) => [/ EXISTS (\w+)/.exec(sql)?.[1], plain(sql)]));

/** For work that has its turn at the customer's database. What is not there yet is no difference. */
export async function hasOtherTables(file: string): Promise<boolean> {
  await callEngine('openFile', 'customer', file);
  const { rows } = await callEngine('run', 'customer', 'SELECT name, sql FROM sqlite_schema', []);
  return rows.some(([name, sql]) => {
    const definition = expected.get(String(name));
    return definition !== undefined && definition !== plain(String(sql));
  });
}

const key = 'checkedTables';

const digest = bytesToHex(sha256(utf8ToBytes(definitions.join())));

/**
 * To open a customer's file takes as long as all the rest of a start. So the files are looked at only until all were
 * found to have the tables of this build: only its own tables come after that.
 */
export const checkedTables = {
  areOfThisBuild: (): boolean => localEntries.getItem(key) === digest,
  set: (): void => localEntries.setItem(key, digest),
};
