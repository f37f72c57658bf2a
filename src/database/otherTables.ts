/**
 * Finds tables that another build of the app has made, whatever version number it had: `CREATE … IF NOT EXISTS` leaves
 * those as they are, and then the first statement that names a new column fails.
 */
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
