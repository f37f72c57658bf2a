/** The least that storing these rows can cost: one prepared statement in a loop, on the engine's own thread. */
import { createBrowserEngine } from '../src/database/browserEngine.ts';
import { createTable } from '../src/database/schema/tables.ts';

const ready = createBrowserEngine('bench').then(async (engine) => {
  await engine.openFile('customer', 'bench');
  for (const { sql } of createTable('inventoryItem')) engine.run('customer', sql, []);
  return engine.database('customer');
});

interface Job {
  readonly sql: string;
  readonly rows: (string | number)[][];
}

self.onmessage = async ({ data: { sql, rows } }: MessageEvent<Job>) => {
  const database = await ready;
  database.exec('DELETE FROM inventoryItem');
  const start = performance.now();
  database.exec('BEGIN');
  const statement = database.prepare(sql);
  for (const row of rows) statement.bind(row).stepReset();
  statement.finalize();
  database.exec('COMMIT');
  self.postMessage(performance.now() - start);
};
