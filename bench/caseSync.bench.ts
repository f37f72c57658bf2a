/**
 * Downloads the cases of the large sample company, some 500 and then all 5,000, each time onto an empty device. The
 * replies alone are fetched first, so that the local work can be told from them.
 */
import { executeTransaction } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { currentSession } from '../src/database/localStorage/currentSession.ts';
import { defaultPreferences, setUp } from '../src/database/localStorage/setUp.ts';
import { caseDetailService } from '../src/synchronization/caseDetails.ts';
import { caseHeaders } from '../src/synchronization/caseHeaders.ts';
import { KitItemsV2 } from '../src/synchronization/kitItems.ts';

const session = ['north', 1007, 'S1007-1'] as const;

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function sync(days: number) {
  setUp.set({ ...defaultPreferences, caseDownloads: 'all', caseRangeStart: days, caseRangeEnd: days });
  const tables = ['caseHeaders', 'caseDetailFull', 'assignedKits', 'usage', 'kitItems'];
  await executeTransaction(
    'customer',
    tables.map((table) => ({ sql: `DELETE FROM ${table}` })),
  );
  const headers = await time(() => caseHeaders(...session, 'all'));
  performance.clearResourceTimings();
  let cases = 0;
  const details = await time(async () => {
    cases = (await caseDetailService(...session)).length;
  });
  const kits = await time(() => KitItemsV2(...session));
  const unchanged = await time(() => caseHeaders(...session, 'all'));
  return { cases, headers, details, kits, unchanged };
}

export async function run(): Promise<string[]> {
  await createCustomer('north');
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 1007, timeZone: 'EST' });
  const some = await sync(4);
  const all = await sync(45);
  return [some, all].map((times) => JSON.stringify(times));
}
