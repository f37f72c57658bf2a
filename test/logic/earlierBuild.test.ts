import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { Engine } from '../../src/database/engine.ts';
import { loadSqlite } from '../../src/database/sqlite.ts';

// The file contains one small table. If this test fails, the app can no longer read the databases on the users' phones.
// Then do not replace the file, but restore the settings in `engine.ts`.
test('reads a database file with the encryption of earlier builds', async () => {
  const sqlite = await loadSqlite();
  const file = new Uint8Array(await readFile(new URL('earlierBuild.db', import.meta.url)));
  sqlite.capi.sqlite3_js_posix_create_file('/north', file);
  const files = { address: async () => '/north', names: () => ['north'], remove: () => undefined };
  const engine = new Engine(sqlite, files, 'secret');
  await engine.openFile('customer', 'north');
  expect(engine.run('customer', 'SELECT patient FROM cases', []).rows).toEqual([['unsent']]);
});
