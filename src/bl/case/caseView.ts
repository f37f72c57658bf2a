/** Reads the case list from the device, and downloads the cases of a view. A view says whose cases are listed. */
import type { Id } from '../../core/id.ts';
import { caseHeaders as table } from '../../database/case/caseHeaders.ts';
import type { ListedCase } from '../../database/case/caseList.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';
import { syncHeaders } from '../../synchronization/case/removeUnlisted.ts';
import { type CaseViewChoice, caseViewSort, isDownloadedView } from './caseViewSort.ts';
import { knownDays } from './knownDays.ts';

async function download(scope: Preferences['caseDownloads'], days = caseWindow(), salesRepId?: Id) {
  const session = currentSession.select();
  const { customer, userId, sessionId } = session;
  await syncHeaders(session, scope, days, salesRepId);
  const ids = await caseDetailService(customer, userId, sessionId);
  await knownDays.note(session, scope, days, salesRepId);
  const earlier = await caseSyncStates.selectWithoutKitItems(userId);
  const wanted = [...new Set([...ids, ...earlier])];
  // Without ids, `KitItemsV2` would download the kits of all cases.
  if (wanted.length > 0) await KitItemsV2(customer, userId, sessionId, wanted);
}

export const caseView = {
  /** Returns the cases of all days if `days` is missing. */
  getList(
    { sortBy, viewBy }: CaseViewChoice,
    filter: string,
    days: CaseWindow | undefined,
  ): Promise<ListedCase[]> {
    const { userId } = currentSession.select();
    return table.selectFilter(userId, sortBy, viewBy, filter.trim(), days?.start, days?.end);
  },

  /** If `days` is missing, the range comes from the user's preferences. */
  viewCasesByAll: (days?: CaseWindow) => download('all', days),
  viewCasesToCover: (days?: CaseWindow) => download('coverageRep', days),
  viewCasesByRep: (salesRepId: Id, days?: CaseWindow) => download('mine', days, salesRepId),
};

/** For the values of `viewBy`, see `CaseViewChoice`. */
export async function refreshView(viewBy: string, days?: CaseWindow): Promise<void> {
  if (viewBy === 'all') await caseView.viewCasesByAll(days);
  else if (viewBy === 'scheduled') await caseView.viewCasesToCover(days);
  else await caseView.viewCasesByRep(viewBy, days);
}

/** Downloads the cases of the view that the user has chosen, unless each sync downloads these cases anyway. */
export async function refreshChosenView(days: CaseWindow): Promise<void> {
  const { viewBy, isViewChosen } = await caseViewSort.get();
  if (isViewChosen && !isDownloadedView(viewBy)) await refreshView(viewBy, days);
}
