/**
 * Downloads the catalog of the large sample company. The replies are recorded, so that only the work of the app is
 * measured. This time is compared with the time for storing the same rows without the app. Then searches are measured.
 */
import { inventoryItem as catalog } from '../src/bl/lists/inventoryItem.ts';
import { executeNonQuery, executeReader } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { replaceInto } from '../src/database/replaceInto.ts';
import { columnNames } from '../src/database/schema/tables.ts';
import { currentSession } from '../src/database/session/currentSession.ts';
import type { BareRows } from './bareRows.ts';
import { recordReplies } from './replies.ts';
import { time } from './timing.ts';
import { watchThread } from './watchThread.ts';

const session = { customer: 'north', userId: 7, sessionId: 'S1007-1' };
const rounds = 3;
const searches = [
  ['79999', ''],
  ['', 'cable'],
  ['', 'zz'],
] as const;

const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

const values = [session.customer, session.userId, session.sessionId] as const;
const download = () => catalog.downloadInventoryItems(...values);
/** Downloads the items and the GTINs at the same time, as the app does. */
const downloadAll = () => Promise.all([download(), catalog.downloadGtins(...values)]);

function startBareRows() {
  const worker = new Worker(new URL('./bareRows.ts', import.meta.url), { type: 'module' });
  return {
    store: (job: BareRows) =>
      new Promise<number>((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<number>) => resolve(data);
        worker.onerror = ({ message }) => reject(new Error(message));
        worker.postMessage(job);
      }),
    stop: () => worker.terminate(),
  };
}

export async function run(): Promise<string[]> {
  currentSession.save({ ...currentSession.select(), ...session });
  await createCustomer(session.customer);
  const server = recordReplies();
  await downloadAll();
  server.replay();

  const records = await executeReader('customer', 'SELECT * FROM inventoryItem ORDER BY id');
  const sql = replaceInto('inventoryItem', columnNames('inventoryItem'));
  const rows = records.map((record) => Object.values(record));
  const bare = startBareRows();
  const app: number[] = [];
  const byPackage: number[] = [];
  const fastest: number[] = [];
  const blocked: number[] = [];
  // Measure the three ways alternately, so that a busy machine slows down all of them equally.
  for (let round = 0; round < rounds; round++) {
    byPackage.push(await bare.store({ way: 'package', sql, rows }));
    fastest.push(await bare.store({ way: 'fastest', sql, rows }));
    await executeNonQuery('customer', 'DELETE FROM inventoryItem');
    app.push(await time(download));
    const longestWait = watchThread();
    await downloadAll();
    blocked.push(longestWait());
  }
  bare.stop();
  server.stop();

  const found: string[] = [];
  for (const [cat, desc] of searches) {
    found.push((await time(() => catalog.getPage(cat, desc, 0, 50))).toFixed(0));
  }
  const seconds = (times: number[]) => `${(median(times) / 1000).toFixed(1)} s`;
  return [
    `${rows.length} items taken from their replies and stored: ${seconds(app)}`,
    `  ${(median(app) / median(byPackage)).toFixed(2)} times a bare prepared statement (${seconds(byPackage)})`,
    `  ${(median(app) / median(fastest)).toFixed(2)} times the fastest known way to store the rows alone (${seconds(fastest)})`,
    `longest time without a turn for the page, the GTINs included: ${median(blocked).toFixed(0)} ms (aim: below 50)`,
    `searches for a rare number, a word, nothing to be found: ${found.join(', ')} ms`,
  ];
}
