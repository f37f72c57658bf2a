/**
 * Downloads the selected lists: one after another, or first one list and then all others at the same time. Only one
 * such run is active at a time.
 */
import { forgetRequests } from '../../core/connections.ts';
import { log } from '../../core/log.ts';
import { version } from '../../core/version.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { userVersion } from '../../database/session/userVersion.ts';
import { downloadStatus } from '../../database/sync/downloadStatus.ts';
import { unfinishedDownloads } from '../../database/sync/unfinishedDownloads.ts';
import { keepAwake } from '../../platform/keepAwake.ts';
import { localEntries } from '../../platform/localStorage.ts';
import type { Count } from '../../synchronization/download.ts';
import { parallelDownload } from '../session/signInPreferences.ts';
import { compareCounts } from './compareCounts.ts';
import { downloadList, type ItemProgress } from './downloadList.ts';
import { downloadItems } from './items.ts';

type RunOutcome =
  /** The device has everything that the server has for the user. */
  | 'complete'
  | 'incomplete'
  | 'failed'
  /** No list was selected, or another run is still active. */
  | 'notStarted';

/** True if both the user and the branch allow parallel downloads. */
function isParallelAllowed(): boolean {
  const ofBranch = localEntries.getItem('parallelLoadingEnabled');
  return parallelDownload.isOn() && (ofBranch === 'true' || ofBranch === '1');
}

interface Run {
  readonly ids: readonly string[];
  readonly letSleep: () => void;
  /** When a list was last requested, or when a part of a list last arrived. */
  heardAt: number;
  /** True if the run has ended, or if the user has given it up. Lists that arrive later are stored, but not shown. */
  isOver: boolean;
}

function report(run: Run, id: string, progress: Partial<ItemProgress>): void {
  if (run.isOver) return;
  // A failed list is no news from the server, because a list also fails if the server does not answer.
  if (progress.state !== 'failed') run.heardAt = Date.now();
  downloadList.change(id, progress);
}

function end(run: Run): void {
  if (run.isOver) return;
  run.isOver = true;
  run.letSleep();
  const open = run.ids.filter((id) => ['waiting', 'running'].includes(downloadList.get(id).state));
  downloadList.change(open, { state: 'idle' });
  downloadList.setBusy({ isDownloading: false });
}

async function downloadItem(id: string, session: Session, run: Run): Promise<void> {
  const { customer, userId, sessionId } = session;
  report(run, id, { state: 'running' });
  try {
    const item = downloadItems.find((candidate) => candidate.id === id);
    const showCount = (local: Count) => report(run, id, { local });
    await item?.download(customer, userId, sessionId, showCount, downloadList.get(id).total);
  } catch (error) {
    report(run, id, { state: 'failed' });
    throw error;
  }
  unfinishedDownloads.remove(session, id);
  report(run, id, { state: 'done', isMarked: false });
}

type OnFailure = (error: unknown) => void;

/** Calls `onFailure` only for the first list that fails, because a lost connection makes many lists fail. */
async function downloadAll(run: Run, session: Session, onFailure: OnFailure): Promise<boolean> {
  const { ids } = run;
  let hasFailed = false;
  const download = async (id: string) => {
    try {
      await downloadItem(id, session, run);
    } catch (error) {
      log('***** DOWNLOAD ITEM FAIL *****', id, error);
      if (!hasFailed) onFailure(error);
      hasFailed = true;
    }
  };
  for (const [position, id] of ids.entries()) {
    await download(id);
    if (hasFailed || run.isOver) break;
    // Check this after each list, because one of the lists contains the branch's setting.
    if (isParallelAllowed()) {
      await Promise.all(
        ids
          .slice(position + 1)
          .reverse()
          .map(download),
      );
      break;
    }
  }
  return !hasFailed && !run.isOver;
}

function isComplete(session: Session): boolean {
  return downloadList.isComplete() && unfinishedDownloads.get(session).length === 0;
}

/** Selects the lists that differ because the server's data have changed during the download. */
async function compareAgain({ sessionId }: Session): Promise<void> {
  await compareCounts(() => currentSession.select().sessionId === sessionId).catch(log);
}

async function runDownload(run: Run, onFailure: OnFailure): Promise<RunOutcome> {
  const { ids } = run;
  const session = currentSession.select();
  downloadList.setBusy({ isDownloading: true });
  downloadList.change(ids, { state: 'waiting' });
  unfinishedDownloads.add(session, ids);
  downloadStatus.save(session.userId, true).catch(log);
  try {
    if (!(await downloadAll(run, session, onFailure))) return 'failed';
    // Store that the user has all lists, unless the user has selected only a few.
    if (unfinishedDownloads.get(session).length === 0) userVersion.save(session.userId, version).catch(log);
    downloadStatus.end(session.userId).catch(log);
    if (!isComplete(session)) await compareAgain(session);
    if (!isComplete(session)) return 'incomplete';
    localEntries.setItem('syncReminder', 'n');
    localEntries.setItem('lastSync', String(Math.floor(Date.now() / 1000)));
    return 'complete';
  } finally {
    end(run);
  }
}

let present: Run | undefined;
let lastRun: Promise<unknown> = Promise.resolve();

export const downloader = {
  async download(ids: readonly string[], onFailure: OnFailure): Promise<RunOutcome> {
    if (ids.length === 0 || downloadList.isDownloading) return 'notStarted';
    // Put the lists that failed last time at the end. Otherwise a list that always fails could prevent the other
    // downloads.
    const hasFailed = (id: string) => downloadList.get(id).state === 'failed';
    const inOrder = [...ids.filter((id) => !hasFailed(id)), ...ids.filter(hasFailed)];
    present = { ids: inOrder, letSleep: keepAwake(), heardAt: Date.now(), isOver: false };
    const outcome = runDownload(present, onFailure);
    lastRun = outcome.catch(() => undefined);
    return outcome;
  },

  /**
   * True if nothing has arrived for 30 seconds. The user may then leave the page, because it can take minutes until the
   * requests fail.
   */
  isSilent: (): boolean => present !== undefined && Date.now() - present.heardAt > 30_000,

  /** Ends the run although requests are still open, so that the next run can start. */
  giveUp(): void {
    if (present) end(present);
    lastRun = Promise.resolve();
    forgetRequests();
  },

  /** Resolves when no run is active. A run can still be active after the next sign-in. */
  async settled(): Promise<void> {
    await lastRun;
  },

  /** Called if the user leaves the local data page. The next sign-in then does not continue an interrupted download. */
  cleanup(): void {
    downloadStatus.end(currentSession.select().userId).catch(log);
  },
};
