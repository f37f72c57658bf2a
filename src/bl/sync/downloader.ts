/**
 * Runs through the marked entries of the download list: one after the other, or the first alone and then all others
 * at once. One run at a time.
 */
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
  /** The device has all that the server has for the user. */
  | 'complete'
  | 'incomplete'
  | 'failed'
  /** Nothing was asked for, or another run is still going. */
  | 'notStarted';

/** The user allows it, and so does the branch. */
function isParallelAllowed(): boolean {
  const ofBranch = localEntries.getItem('parallelLoadingEnabled');
  return parallelDownload.isOn() && (ofBranch === 'true' || ofBranch === '1');
}

interface Run {
  readonly ids: readonly string[];
  readonly letSleep: () => void;
  /** When the server was last asked for a list, or has given any of it. */
  heardAt: number;
  /** Also when its user has given it up. What still comes then is stored, but told to nobody. */
  isOver: boolean;
}

function report(run: Run, id: string, progress: Partial<ItemProgress>): void {
  if (run.isOver) return;
  // A list can also fail because the server is silent.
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

/** Settles once nothing is under way any more. A lost connection fails every list, but the user hears of one. */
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
    // Asked after each, since one of the lists holds the branch's answer.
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

/** The server's data may have changed since they were counted. What differs even now is marked again. */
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
    // Not after a few lists that the user has chosen, while others have still to come for the first time.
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
    // A list that the server cannot give must not keep the others away each time.
    const hasFailed = (id: string) => downloadList.get(id).state === 'failed';
    const inOrder = [...ids.filter((id) => !hasFailed(id)), ...ids.filter(hasFailed)];
    present = { ids: inOrder, letSleep: keepAwake(), heardAt: Date.now(), isOver: false };
    const outcome = runDownload(present, onFailure);
    lastRun = outcome.catch(() => undefined);
    return outcome;
  },

  /** A server that says nothing for so long can take minutes to fail. */
  isSilent: (): boolean => present !== undefined && Date.now() - present.heardAt > 30_000,

  /** The next run need not wait for this one. */
  giveUp(): void {
    if (present) end(present);
    lastRun = Promise.resolve();
  },

  /** Resolves when no run is under way. A sign-in can find one that began before it. */
  async settled(): Promise<void> {
    await lastRun;
  },

  /** The user leaves the list as it is. */
  cleanup(): void {
    downloadStatus.end(currentSession.select().userId).catch(log);
  },
};
