/**
 * Downloads about 500 cases of the large sample company, and then all 5,000. Each time, the details are processed again
 * with recorded replies instead of the server, to measure the work on the device alone.
 */
import { executeTransaction } from '../src/database/commands.ts';
import { createCustomer } from '../src/database/customerDatabase.ts';
import { currentSession } from '../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../src/database/session/setUp.ts';
import { caseSyncStates } from '../src/database/sync/caseSyncStates.ts';
import { caseDetailService } from '../src/synchronization/case/caseDetailsDownload.ts';
import { caseHeaders } from '../src/synchronization/case/caseHeadersDownload.ts';
import { KitItemsV2 } from '../src/synchronization/case/kitItemsDownload.ts';
import { recordReplies } from './replies.ts';
import { time } from './timing.ts';

/**
 * Spread into the download functions as customer, user id and session id. `as const` keeps it a
 * tuple, which TypeScript needs for such a spread.
 */
const session = ['north', 1007, 'S1007-1'] as const;
const tables = ['caseHeaders', 'caseDetailFull', 'assignedKits', 'usage', 'kitItems'];

async function sync(days: number) {
  setUp.set({ ...defaultPreferences, caseDownloads: 'all', caseRangeStart: days, caseRangeEnd: days });
  // Without this, the second call of `sync` would start with the cases that the first one had
  // stored.
  await executeTransaction(
    'customer',
    tables.map((table) => ({ sql: `DELETE FROM ${table}` })),
  );
  const headers = await time(() => caseHeaders(...session, 'all'));
  // These ids are kept for the second pass, which has to request the same cases again.
  const ids = (await caseSyncStates.select(session[1])).map(({ id }) => id);
  // Recording starts after the headers are downloaded, so `times` holds only the replies to
  // requests for details.
  const server = recordReplies();
  const details = await time(() => caseDetailService(...session));
  // Replies are found by the body of the request. The second pass must therefore send the same
  // bodies as the first; any other body would get an empty response.
  server.replay();
  await caseSyncStates.flagForDownload(session[1], ids);
  const local = await time(() => caseDetailService(...session));
  // The kit items and the repeated headers come from the server again, and no longer add to
  // `times`.
  server.stop();
  const kits = await time(() => KitItemsV2(...session));
  const unchanged = await time(() => caseHeaders(...session, 'all'));
  // Replayed replies are not added to `times`, so its length is the number of replies in one pass.
  // With 50 replies and 1,000 ms of local work, the second line shows 20 ms for each reply.
  const reply = server.times.reduce((sum, one) => sum + one, 0) / server.times.length;
  return {
    count: ids.length,
    total: headers + details + kits,
    lines: [
      `${ids.length} cases: ${((headers + details + kits) / 1000).toFixed(1)} s (headers ${headers.toFixed(0)}, details ${details.toFixed(0)}, kit items ${kits.toFixed(0)} ms); ${unchanged.toFixed(0)} ms when nothing has changed`,
      `  a reply with ten cases takes ${reply.toFixed(1)} ms, the local work for it ${(local / server.times.length).toFixed(1)} ms (aim: less)`,
    ],
  };
}

export async function run(): Promise<string[]> {
  await createCustomer('north');
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 1007, timeZone: 'EST' });
  const some = await sync(4);
  const all = await sync(45);
  // Compares the growth in time with the growth in cases. If 500 cases take 2 s and 5,000 take 24
  // s, this is 12 / 10 = 1.2, so each case costs 20% more in the large set.
  const growth = all.total / some.total / (all.count / some.count);
  return [
    ...some.lines,
    ...all.lines,
    `time for a case among ${all.count}: ${growth.toFixed(2)} times that among ${some.count} (aim: about 1)`,
  ];
}
