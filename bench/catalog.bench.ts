/**
 * Downloads the catalog of the large sample company as the app does, and searches it. Storing a batch is set against
 * parsing its JSON, a search with the index against the same one without it.
 */
import { inventoryItem as catalog } from '../src/bl/lists/inventoryItem.ts';
import { parseReply } from '../src/core/requests.ts';
import { executeNonQuery, executeReader } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { type CatalogRecord, inventoryItem as table } from '../src/database/lists/inventoryItem.ts';
import { inventoryItemIndex } from '../src/database/schema/catalogTables.ts';
import { currentSession } from '../src/database/session/currentSession.ts';
import { methods } from '../src/synchronization/methods.ts';

const user = 7;
const searches = {
  'a rare number': ['79999', ''],
  'a word': ['', 'cable'],
  'nothing to be found': ['', 'zz'],
};

async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The middle of three runs. */
async function median(work: () => unknown): Promise<number> {
  const times = [await time(work), await time(work), await time(work)];
  return times.sort((a, b) => a - b)[1] ?? 0;
}

async function timeSearches(): Promise<number[]> {
  const times: number[] = [];
  for (const [cat = '', desc = ''] of Object.values(searches)) {
    times.push(await median(() => catalog.getPage(cat, desc, 0, 50)));
  }
  return times;
}

export async function run(): Promise<string[]> {
  const session = { customer: 'north', userId: user, sessionId: 'S1007-1' };
  currentSession.save({ ...currentSession.select(), ...session });
  await createCustomer('north');

  const reply = await methods.getUserCatalogV4(['north', session.sessionId, 1]);
  const batch = (reply.data as { masterPartsFileWSes: CatalogRecord[] }).masterPartsFileWSes;
  const json = JSON.stringify(reply.data);
  const parsing = await median(() => parseReply(json));
  const storing = await median(() => table.saveItems(user, batch));

  const download = await time(() => catalog.downloadInventoryItems('north', user, session.sessionId));
  const [count] = await executeReader<{ count: number }>(
    'customer',
    'SELECT count(*) AS count FROM inventoryItem',
  );
  const indexed = await timeSearches();
  await executeNonQuery('customer', 'DROP INDEX inventoryItemSearch');
  const scanned = await timeSearches();
  await executeNonQuery('customer', inventoryItemIndex);

  return [
    `${batch.length} items: stored in ${storing.toFixed(0)} ms, ${(storing / parsing).toFixed(0)} times as long as their JSON takes to parse`,
    `${count?.count} items downloaded in ${(download / 1000).toFixed(1)} s`,
    ...Object.keys(searches).map(
      (name, position) =>
        `search for ${name}: ${indexed[position]?.toFixed(0)} ms, without its index ${scanned[position]?.toFixed(0)} ms`,
    ),
  ];
}
