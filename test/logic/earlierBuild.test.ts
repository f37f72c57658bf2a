import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { Engine } from '../../src/database/engine.ts';
import { loadSqlite } from '../../src/database/sqlite.ts';

// Never replace `earlierBuild.db` with a new file, because the databases on the users' phones stay as they are.
test('reads a database file that an earlier build has written', async () => {
  const sqlite = await loadSqlite();
  const file = new Uint8Array(await readFile(new URL('earlierBuild.db', import.meta.url)));
  sqlite.capi.sqlite3_js_posix_create_file('/north', file);
  const files = { address: async () => '/north', names: () => ['north'], remove: () => undefined };
  const engine = new Engine(sqlite, files, 'secret');
  await engine.openFile('customer', 'north');
  expect(engine.run('customer', 'SELECT patient FROM cases', []).rows).toEqual([['unsent']]);
});
