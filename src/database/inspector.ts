/** Lists the contents of the default database and of local storage, for the developers of the app. */
import { localEntries } from '../platform/localStorage.ts';
import { executeReader } from './commands.ts';

interface TableSize {
  readonly table: string;
  readonly rows: number;
}

export async function getTables(): Promise<TableSize[]> {
  const sql =
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE '\\_%' ESCAPE '\\' ORDER BY name";
  const tables = await executeReader<{ name: string }>('default', sql);
  return Promise.all(
    tables.map(async ({ name }) => {
      const [size] = await executeReader<{ rows: number }>(
        'default',
        `SELECT count(*) AS rows FROM "${name}"`,
      );
      return { table: name, rows: size?.rows ?? 0 };
    }),
  );
}

export function getLocalStorage(): { key: string; value: string }[] {
  return localEntries.keys().map((key) => ({ key, value: localEntries.getItem(key) ?? '' }));
}
