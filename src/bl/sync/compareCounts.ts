/**
 * Compares the number of entries in each list with the server's number. If the numbers differ, selects the list for the
 * next download.
 */
import { packDate } from '../../core/dates.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { countUnsent } from '../../database/countRows.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import { unfinishedDownloads } from '../../database/sync/unfinishedDownloads.ts';
import { caseWindow } from '../../synchronization/case/caseWindow.ts';
import { type Count, requestData } from '../../synchronization/download.ts';
import { isOnline } from '../connectivity.ts';
import { settings, type UserSettings } from '../settings/settings.ts';
import { agreesWithServer, downloadList } from './downloadList.ts';
import { downloadItems } from './items.ts';

type ServerCounts = Readonly<Record<string, Count>>;

/** The server counts only the lists whose parameter is 1. */
const everyList = {
  prodSysCats: 1,
  productSystems: 1,
  caseStatuses: 1,
  caseShipmentStatuses: 1,
  kitStatuses: 1,
  priceExceptionCodes: 1,
  businessSettings: 1,
  addresses: 1,
  warehouses: 1,
  salesReps: 1,
  hospitals: 1,
  physicians: 1,
  procedures: 1,
  procedureSalesRep: 1,
  cases: 1,
  kits: 1,
  catalog: 1,
  gtins: 1,
  replShipMethods: 1,
  shippingMethods: 1,
};

/** Cases are counted only for the representatives and the days in the user's preferences. */
function requestCounts({ customer, sessionId, userId }: Session): Promise<ServerCounts> {
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  const salesRepId = { mine: userId, coverageRep: -1, both: -3, all: 0 }[caseDownloads];
  const { start, end } = caseWindow();
  return failingWith([1141, 'msgErrorDownloadingCounts'], () =>
    requestData<ServerCounts>('getDownloadCountsV4', {
      customer,
      sessionId,
      ...everyList,
      salesRepId,
      startDate: packDate(start, 'day'),
      endDate: packDate(end, 'day'),
    }),
  );
}

function showLocal(local: UserSettings): void {
  for (const { id, counts } of downloadItems) {
    if (counts) downloadList.change(id, { local: local[counts.local] as Count });
  }
}

async function noteUnsent(userId: Id): Promise<void> {
  const [cases, kits, kitItems] = await Promise.all([
    countUnsent('caseHeaders', userId),
    countUnsent('assignedKits', userId),
    countUnsent('kitItems', userId),
  ]);
  downloadList.change('downloadItemCases', { unsent: cases });
  downloadList.change('downloadItemKits', { unsent: `${kits} (${kitItems})` });
}

function compare(server: ServerCounts): void {
  const totals: ServerCounts = { ...server, kits: `${server.kits} (${server.kitItems})` };
  for (const { id, counts } of downloadItems) {
    if (!counts) continue;
    downloadList.change(id, { total: totals[counts.server] });
    if (!agreesWithServer(downloadList.get(id))) downloadList.change(id, { isMarked: true });
  }
}

/**
 * Selects the lists that differ from the server's lists, in addition to the lists that are already selected. Resolves
 * with true if the selected lists can be downloaded now. Off line, only shows the counts of this device. `isWanted`
 * returns false if the user no longer waits for the result.
 */
export async function compareCounts(isWanted: () => boolean): Promise<boolean> {
  const session = currentSession.select();
  const local = await settings.getUserSettings();
  if (!isWanted()) return false;
  downloadList.change(unfinishedDownloads.get(session), { isMarked: true });
  if (!isOnline()) {
    showLocal(local);
    return false;
  }
  downloadList.setBusy({ isComparing: true });
  try {
    const [server] = await Promise.all([requestCounts(session), noteUnsent(session.userId)]);
    if (!isWanted()) return false;
    showLocal(local);
    compare(server);
    return true;
  } finally {
    downloadList.setBusy({ isComparing: false });
  }
}
