/**
 * Stores rows of the catalog on the engine's own thread, with nothing of the app around it: by the package's prepared
 * statement, or by whatever we know to be the fastest.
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
  // What SQLite takes by itself, and what the app gives it.
  if (data.way === 'package') engine.run('customer', 'PRAGMA cache_size = -2000', []);
  for (const { sql } of createTable('inventoryItem')) engine.run('customer', sql, []);
  engine.run('customer', 'DELETE FROM inventoryItem', []);
  const start = performance.now();
  engine.run('customer', 'BEGIN', []);
  (data.way === 'package' ? byPackage : fastest)(engine, data);
  engine.run('customer', 'COMMIT', []);
  self.postMessage(performance.now() - start);
};
