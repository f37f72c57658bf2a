/**
 * Finds tables that were created by another build of the app. Builds with the same version number can have different
 * tables. `CREATE … IF NOT EXISTS` does not change such tables, so statements that use a new column would fail.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { localEntries } from '../platform/localStorage.ts';
import { callEngine } from './connection.ts';
import { definitions } from './schema/tables.ts';

/**
 * Removes the parts of a definition that make no difference: blanks and comments outside of quotes, and `IF NOT
 * EXISTS`, which SQLite does not store.
 */
const plain = (sql: string) =>
  sql.replace(' IF NOT EXISTS', '').replace(/('[^']*')|--.*|\/\*[\s\S]*?\*\/|\s+/g, '$1');

const expected = new Map(definitions.map((sql) => [/ EXISTS (\w+)/.exec(sql)?.[1], plain(sql)]));

/**
 * True if a table or index in the file differs from its definition in this build. Missing tables and indexes are
 * ignored, because they are created later. Call this only inside `inTurn`.
 */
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
 * Remembers that all customer databases have the tables of this build, because the check at each start would be slow.
 * If a new build changes a table, the digest differs, and the files are checked again.
 */
export const checkedTables = {
  areOfThisBuild: (): boolean => localEntries.getItem(key) === digest,
  set: (): void => localEntries.setItem(key, digest),
};
