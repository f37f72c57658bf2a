/**
 * Runs a sync: sends the unsent cases, and downloads new and changed cases. A sync runs after a sign-in, and when the
 * user starts Case Sync, refreshes the case list or chooses other days. The next sync continues an interrupted sync.
 */
import type { ConfigType } from 'dayjs';
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { caseHeaders as table } from '../../database/case/caseHeaders.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { defaultPreferences, type Preferences, setUp } from '../../database/session/setUp.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { downloadStatus } from '../../database/sync/downloadStatus.ts';
import { loadedDays } from '../../database/sync/loadedDays.ts';
import { unfinishedDownloads } from '../../database/sync/unfinishedDownloads.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { caseHeaders } from '../../synchronization/case/caseHeadersDownload.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';
import { removeUnlisted, syncHeaders } from '../../synchronization/case/removeUnlisted.ts';
import { getSalesRepList } from '../../synchronization/lists/salesRepRefresh.ts';
import { refreshChosenView } from '../case/caseView.ts';
import { askAboutDeletedCases } from '../case/deletedCases.ts';
import { knownDays } from '../case/knownDays.ts';
import { sendWaitingPhotos } from '../case/waitingPhotos.ts';
import { isOnline } from '../connectivity.ts';
import { onScreen } from '../onScreen.ts';
import { setAppSettings } from '../settings/appSettings.ts';
import { casePurge } from './casePurge.ts';
import { downloadItems } from './items.ts';
import { uploadMarkedCases } from './uploadMarkedCases.ts';

/** `loadingCaseFromTheServer`: the sync was started by the page that opens after a sign-in. */
type CaseSyncOrigin = 'refresh' | 'daterange' | 'manualsync' | 'loadingCaseFromTheServer';

export interface CaseSyncResult {
  /**
   * `done`: the cases are up to date. Otherwise the app must open the page that downloads all lists, because the user
   * is new to the device (`resetAll`), or because an earlier download was interrupted (`unsuccessful`).
   */
  readonly outcome: 'done' | 'resetAll' | 'unsuccessful';
  /** The error if a list such as the hospitals could not be updated. The user can continue with the old list. */
  readonly listError?: unknown;
}

export interface CaseSyncProgress {
  /** The current step, for example "Loading Cases from the server". */
  readonly status: string;
  /** For example the number of downloaded cases. */
  readonly progress: string;
}

type ShowProgress = (progress: CaseSyncProgress) => void;

async function needsDownloadList(session: Session): Promise<'resetAll' | 'unsuccessful' | undefined> {
  const { userId } = session;
  const [isFirstLogin, isUnfinished] = await Promise.all([
    historyLogin.isFirstLogin(userId),
    downloadStatus.isDownloadUnfinished(userId),
  ]);
  if (isUnfinished) return 'unsuccessful';
  if (!isFirstLogin) return undefined;
  unfinishedDownloads.add(
    session,
    downloadItems.map(({ id }) => id),
  );
  // If this download is interrupted, the next sign-in continues it.
  await downloadStatus.save(userId, true);
  return 'resetAll';
}

/**
 * Downloads the headers of the cases. After a sign-in, also removes the cases that the user's preferences exclude. A
 * later sync keeps these cases, because the user may have chosen to see them.
 */
async function getHeaders(
  session: Session,
  caseDownloads: Preferences['caseDownloads'],
  days: CaseWindow,
  isSignIn: boolean,
): Promise<void> {
  const { customer, userId, sessionId } = session;
  if (!isSignIn) return syncHeaders(session, caseDownloads, days);
  const local = await table.selectOnlyId(userId, days.start, days.end);
  const listed = await caseHeaders(customer, userId, sessionId, caseDownloads, days.start, days.end);
  requireOpen(customer);
  // `loadedDays` says for which days all cases are stored. Clear `loadedDays` before removing cases, because the app
  // may be closed in between.
  await loadedDays.removeByUser(userId);
  await removeUnlisted(customer, userId, local, listed);
}

async function getCases(
  session: Session,
  days: CaseWindow,
  isSignIn: boolean,
  showProgress: ShowProgress,
): Promise<void> {
  const { customer, userId, sessionId } = session;
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  const status = message('msg.loading.cases');
  const show = (progress: string) => showProgress({ status, progress });
  const step = <T>(number: number, work: () => Promise<T>) =>
    failingWith([number, 'msgErrorLoadingCases'], () => {
      currentSession.require(sessionId);
      return work();
    });
  show('');
  await step(1074, () => getHeaders(session, caseDownloads, days, isSignIn));
  const ids = await step(1073, async () => {
    const fetched = await caseDetailService(customer, userId, sessionId, (count) => show(String(count)));
    await knownDays.note(session, caseDownloads, days);
    return fetched;
  });
  show(message('msgUpdatingCaseKits'));
  await step(1072, async () => {
    // Include the cases that still lack their kit items, because an earlier sync was interrupted. If `ids` is empty,
    // the kit items of all cases are downloaded anyway.
    const earlier = ids.length > 0 ? await caseSyncStates.selectWithoutKitItems(userId) : [];
    await KitItemsV2(customer, userId, sessionId, [...new Set([...ids, ...earlier])], undefined, days);
  });
  show('');
}

async function subsequenLogins(
  session: Session,
  days: CaseWindow,
  isSignIn: boolean,
  showProgress: ShowProgress,
): Promise<CaseSyncResult> {
  const showStatus = (status: string) => showProgress({ status, progress: '' });
  const notice = await uploadMarkedCases(session, () => showStatus(''));
  try {
    showStatus(message('msg.loading.salesrep'));
    await setAppSettings().catch(log);
    const listError = await getSalesRepList(showStatus).catch((error: unknown) => error);
    await whileAwake(async () => {
      await getCases(session, days, isSignIn, showProgress);
      if (!isSignIn) await failingWith([1073, 'msgErrorLoadingCases'], () => refreshChosenView(days));
    });
    askAboutDeletedCases(session).catch(log);
    sendWaitingPhotos(session).catch(log);
    return { outcome: 'done', listError };
  } finally {
    if (notice) void onScreen.notice.raise(notice, session);
  }
}

/** Runs a sync for the given days, or for the days of the user's preferences. Rejects with a `NumberedError`. */
export async function loadingCaseFromTheServer(
  invokeFrom: CaseSyncOrigin,
  dateStart?: ConfigType,
  dateEnd?: ConfigType,
  showProgress: ShowProgress = () => undefined,
): Promise<CaseSyncResult> {
  const session = currentSession.select();
  const online = isOnline();
  const days = caseWindow(dateStart, dateEnd);
  if (online && invokeFrom !== 'loadingCaseFromTheServer') {
    const result = await subsequenLogins(session, days, false, showProgress);
    // Delete the old cases last, because the user needs them until the new cases are stored.
    await failingWith([1069, 'msgErrorRemovingOldCases'], () => {
      currentSession.require(session.sessionId);
      return casePurge.removeOldCases(days);
    });
    return result;
  }
  // Continue if the old cases cannot be deleted, because the user needs the new cases.
  if (online) await casePurge.removeOldCases().catch(log);
  const outcome = await failingWith([1070, 'msgErrorLoginSave'], () => needsDownloadList(session));
  if (outcome) return { outcome };
  return subsequenLogins(session, days, true, showProgress);
}

export function manualSync(showProgress?: ShowProgress): Promise<CaseSyncResult> {
  return loadingCaseFromTheServer('manualsync', undefined, undefined, showProgress);
}
