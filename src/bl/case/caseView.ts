/** What the case list shows, from the device, and how the cases of a view are brought up to date. */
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
  // Without ids the kits of other cases would be downloaded.
  if (wanted.length > 0) await KitItemsV2(customer, userId, sessionId, wanted);
}

export const caseView = {
  /** Without days the cases of all days. */
  getList(
    { sortBy, viewBy }: CaseViewChoice,
    filter: string,
    days: CaseWindow | undefined,
  ): Promise<ListedCase[]> {
    const { userId } = currentSession.select();
    return table.selectFilter(userId, sortBy, viewBy, filter.trim(), days?.start, days?.end);
  },

  /** For these days or, without any, for those of the sign-in preferences. */
  viewCasesByAll: (days?: CaseWindow) => download('all', days),
  viewCasesToCover: (days?: CaseWindow) => download('coverageRep', days),
  viewCasesByRep: (salesRepId: Id, days?: CaseWindow) => download('mine', days, salesRepId),
};

/** What the user sees in that view. */
export async function refreshView(viewBy: string, days?: CaseWindow): Promise<void> {
  if (viewBy === 'all') await caseView.viewCasesByAll(days);
  else if (viewBy === 'scheduled') await caseView.viewCasesToCover(days);
  else await caseView.viewCasesByRep(viewBy, days);
}

/** Those that the user has chosen to see, beside what his preferences download. */
export async function refreshChosenView(days: CaseWindow): Promise<void> {
  const { viewBy, isViewChosen } = await caseViewSort.get();
  if (isViewChosen && !isDownloadedView(viewBy)) await refreshView(viewBy, days);
}
