/**
 * Stores a large catalog the way the app does, and the same rows by a bare loop in the worker. Runs in a page;
 * the ratio is taken within one run, in turns, so that a busy machine slows both alike.
 */
import { executeNonQuery, executeNonQueryMultiple } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';

const rowCount = 100_000;
const rounds = 3;
const columns = [
  'userId',
  'id',
  'catNum',
  'unitListPrice',
  'ptype',
  'ptypedesc',
  'mkdiv',
  'mkdivdesc',
] as const;
const more = ['description', 'currencyCode', 'capItem', 'businessUnitId'] as const;
const names = [...columns, ...more];
const sql = `INSERT OR REPLACE INTO inventoryItem (${names}) VALUES (${names.map(() => '?')})`;

const items = Array.from({ length: rowCount }, (_, index) => ({
  userId: 7,
  id: index + 1,
  catNum: `${1000 + (index % 9000)}-${index}`,
  unitListPrice: (index % 5000) + 0.5,
  ptype: `T${index % 40}`,
  ptypedesc: `Product type ${index % 40}`,
  mkdiv: `D${index % 12}`,
  mkdivdesc: `Division ${index % 12}`,
  description: `Locking screw, self-tapping, ${index % 90} mm`,
  currencyCode: 'USD',
  capItem: 0,
  businessUnitId: index % 6,
}));

/** Keeps asking the page's thread for a turn, and notes the longest wait for one. */
function watchThread(): () => number {
  const { port1, port2 } = new MessageChannel();
  let last = performance.now();
  let longest = 0;
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    setTimeout(() => port2.postMessage(null));
  };
  port2.postMessage(null);
  return () => {
    port1.close();
    return longest;
  };
}

const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] as number;

/** Gives the lines to print. */
export async function run(): Promise<string[]> {
  await createCustomer('bench');
  const worker = new Worker(new URL('./bareInsert.ts', import.meta.url), { type: 'module' });
  const rows = items.map((item) => names.map((name) => item[name]));
  const bareInsert = () =>
    new Promise<number>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<number>) => resolve(data);
      worker.onerror = (event) => reject(new Error(event.message));
      worker.postMessage({ sql, rows });
    });
  const times: { app: number; bare: number; blocked: number }[] = [];
  for (let round = 0; round < rounds; round++) {
    const bare = await bareInsert();
    await executeNonQuery('customer', 'DELETE FROM inventoryItem');
    const longestWait = watchThread();
    const start = performance.now();
    await executeNonQueryMultiple('customer', sql, items, [], names);
    times.push({ app: performance.now() - start, bare, blocked: longestWait() });
  }
  worker.terminate();
  const ratio = median(times.map(({ app, bare }) => app / bare));
  const blocked = Math.max(...times.map((time) => time.blocked));
  return [
    `${rowCount} catalog rows: ${ratio.toFixed(2)} times a bare prepared statement (aim: below 1.3)`,
    `longest time without a turn for the page: ${blocked.toFixed(0)} ms (aim: below 50)`,
    `(${times.map(({ app, bare }) => `${app.toFixed(0)}/${bare.toFixed(0)} ms`).join(', ')})`,
  ];
}
