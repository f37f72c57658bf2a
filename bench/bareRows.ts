/**
 * Stores catalog rows with the database engine alone, without the rest of the app. There are two ways: with the
 * package's prepared statement, and in the fastest way that we know. `catalog.bench.ts` compares the app with both.
 */
import { createBrowserEngine } from '../src/database/browserEngine.ts';
import type { Engine } from '../src/database/engine.ts';
import { inventoryItemIndex } from '../src/database/schema/catalogTables.ts';
import { createTable } from '../src/database/schema/tables.ts';

export interface BareRows {
  readonly way: 'package' | 'fastest';
  readonly sql: string;
  readonly rows: readonly (string | number | null)[][];
}

const ready = createBrowserEngine('bench');

function byPackage(engine: Engine, { sql, rows }: BareRows): void {
  const statement = engine.database('customer').prepare(sql);
  for (const row of rows) statement.bind(row).stepReset();
  statement.finalize();
}

function fastest(engine: Engine, { sql, rows }: BareRows): void {
  engine.run('customer', 'DROP INDEX inventoryItemSearch', []);
  engine.runAll('customer', [{ sql, width: rows[0]?.length ?? 0, values: rows.flat() }]);
  engine.run('customer', inventoryItemIndex, []);
}

self.onmessage = async ({ data }: MessageEvent<BareRows>) => {
  const engine = await ready;
  await engine.openFile('customer', data.way);
  // To measure the package without our improvements, use SQLite's default cache size instead of the app's.
  if (data.way === 'package') engine.run('customer', 'PRAGMA cache_size = -2000', []);
  for (const { sql } of createTable('inventoryItem')) engine.run('customer', sql, []);
  engine.run('customer', 'DELETE FROM inventoryItem', []);
  const start = performance.now();
  engine.run('customer', 'BEGIN', []);
  (data.way === 'package' ? byPackage : fastest)(engine, data);
  engine.run('customer', 'COMMIT', []);
  self.postMessage(performance.now() - start);
};
