/**
 * Restores the user's work after the user was signed out in the middle of it, or the phone has ended the app:
 *
 * - Entries in a case are on the device (see `unsavedEntries.ts`). After the next sign-in, the app opens the case again
 *   and adds them.
 * - Changes to the used units are saved and sent.
 * - Entries on a page with a save button of its own are lost. The app only lists them (see `unfinishedWork.ts`).
 */
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { within } from '../../core/timeLimit.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { followNumber } from '../../database/case/caseSending.ts';
import { dropSteps } from '../../database/case/deleteCases.ts';
import { keptCases } from '../../database/case/keptCases.ts';
import { unfinishedPages } from '../../database/case/unfinishedPages.ts';
import { type UnreadNotice, unreadNotices } from '../../database/case/unreadNotices.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { interruptedUsage } from '../../database/usage/interruptedUsage.ts';
import { DeletedCase } from '../../synchronization/case/requestCase.ts';
import { isOnline } from '../connectivity.ts';
import { onScreen } from '../onScreen.ts';
import { uploadCase, wasTried } from '../sync/uploadMarkedCases.ts';
import { noticeOfCase, partOf } from '../unreadNotices.ts';
import { askAboutDeletedCase, isAskedAbout } from './deletedCases.ts';
import { downloadCase } from './downloadCase.ts';
import { nameEntries } from './entryNames.ts';
import { nameCase } from './nameCase.ts';
import { resumeNewCase } from './newCase.ts';
import { currentCase, isNewCase } from './openCase.ts';
import { openStoredCase } from './openStoredCase.ts';
import { emptyRecord } from './recordFields.ts';
import { unfinishedWork } from './unfinishedWork.ts';
import { type Entries, readEntries } from './unsavedEntries.ts';
import { loadWaitingPhotos } from './waitingPhotos.ts';

interface LeftCase {
  readonly caseId: number;
  /** The user's entries. A new case is not stored anywhere else. */
  readonly entries: Entries | undefined;
  /** Descriptions of the entries, for the user. */
  readonly names: readonly string[];
}

/** Returns the cases in which the user's work was interrupted. The case that was open last comes first. */
async function selectLeft(userId: Session['userId']): Promise<LeftCase[]> {
  const [unfinished, stored] = await Promise.all([
    unfinishedPages.select(userId),
    caseEntries.selectAll(userId),
  ]);
  const ids = [unfinished?.caseId, ...stored.map(({ caseId }) => caseId)];
  return [...new Set(ids)].flatMap((caseId) => {
    const row = stored.find((one) => one.caseId === caseId);
    if (typeof caseId !== 'number' || (caseId === 0 && !row)) return [];
    const entries = row && readEntries(row.entries);
    return { caseId, entries, names: entries ? nameEntries(entries) : [] };
  });
}

/** Milliseconds for which the user waits until the case is up to date. After that, the stored version is opened. */
const patience = 5000;

/**
 * Sends the unsent changes of the case and downloads its current version, if there is enough time. Returns the id of
 * the case on the device. Rejects with `DeletedCase` if the server no longer has the case.
 */
async function bringUpToDate(caseId: number): Promise<number> {
  const session = currentSession.select();
  let storedId = caseId;
  const update = async () => {
    const isUnsent = await caseHeaders.selectNoSaveUsage(session.userId, caseId);
    // Do not send a case that is stored only for a kit check, because only the user may post it.
    const isPosted = async () => (await caseDetailFull.select(session.userId, caseId)) !== null;
    if (isUnsent && !wasTried(session, caseId) && (await isPosted())) {
      const sent = await uploadCase(session, caseId);
      const { result, notice } = sent;
      if (notice instanceof DeletedCase) throw notice;
      // If the case was not sent, the mark "*" in the case list already shows that.
      if (notice && result !== 'notSent') {
        void onScreen.notice.raise(noticeOfCase(notice, sent.caseId, result), session);
      }
      storedId = sent.caseId;
    }
    storedId = Number(await downloadCase(storedId));
  };
  if (isAskedAbout(caseId)) throw new DeletedCase();
  // Do not download a deleted case that the user has decided to keep.
  if (!isOnline() || (await keptCases.has(session.userId, caseId))) return caseId;
  await within(patience, update()).catch((error: unknown) => {
    if (error instanceof DeletedCase) throw error;
    log(error);
  });
  return storedId;
}

/**
 * Continues a case that was only sent for a kit check, and that the server has deleted since. Only the user's entries
 * are left, so the case becomes a new case that was never sent.
 */
async function beginAgain(caseId: number, entries: Entries): Promise<void> {
  const { userId, record } = entries;
  const manufacturerCaseId = followNumber(record.manufacturerCaseId, caseId, 0);
  const again: Entries = {
    ...entries,
    id: 0,
    isConfirmed: true,
    record: { ...record, manufacturerCaseId },
    // With another status, most fields would be locked.
    original: { ...emptyRecord, caseStatusID: record.caseStatusID },
  };
  await executeTransaction('customer', [
    ...dropSteps(userId, caseId),
    ...caseEntries.steps.save(userId, 0, JSON.stringify(again)),
  ]);
  await resumeNewCase(again);
}

type Outcome = 'open' | 'waits' | 'gone' | 'lost' | 'leftAgain';

async function reopen({ caseId, entries }: LeftCase, isStillHere: () => boolean): Promise<Outcome> {
  try {
    if (caseId === 0) {
      if (!entries) return 'lost';
      await resumeNewCase(entries);
      return 'open';
    }
    const storedId = await bringUpToDate(caseId);
    // If the user has left the home page, another case may be open now. Do not replace that case.
    if (!isStillHere()) return 'leftAgain';
    return (await openStoredCase(storedId)) ? 'open' : 'waits';
  } catch (error) {
    log(error);
    if (!(error instanceof DeletedCase)) return 'waits';
    if (!entries || entries.isConfirmed) return 'gone';
    if (!isStillHere()) return 'leftAgain';
    await beginAgain(caseId, entries);
    return 'open';
  }
}

const noticeOf = (key: string, lines: readonly string[]): UnreadNotice[] =>
  lines.length > 0 ? [partOf({ number: undefined, text: message(key, lines.join('\n')) })] : [];

/**
 * Deletes the user's entries in a case that the company has deleted. If the case has unsent changes, asks the user
 * first.
 */
async function dropEntries(session: Session, { caseId }: LeftCase): Promise<void> {
  if (await caseHeaders.selectNoSaveUsage(session.userId, caseId)) {
    askAboutDeletedCase(session, caseId).catch(log);
  } else {
    await caseEntries.remove(session.userId, caseId);
  }
}

const nameLeft = (cases: readonly LeftCase[]) =>
  cases
    .filter(({ names }) => names.length > 0)
    .map(({ caseId, names }) => `${nameCase(caseId)}: ${names.join('; ')}`);

/** Returns "New case" for a case that was only sent for a kit check, because its page shows no number yet. */
function nameReopened(caseId: number): string {
  const openCase = currentCase.get();
  return nameCase(openCase?.id === caseId && isNewCase(openCase) ? 0 : caseId);
}

interface Resumed {
  readonly isOpen: boolean;
  readonly waits: readonly UnreadNotice[];
}

let hasSignedIn = false;
let isCaseLeft = false;

export const interruptedVisit = {
  /** Must be called after a sign-in, before any work of the user is sent. */
  async signIn(session: Session): Promise<void> {
    const { userId } = session;
    await interruptedUsage.saveAll(userId);
    isCaseLeft = (await selectLeft(userId)).length > 0;
    await loadWaitingPhotos(session);
    hasSignedIn = true;
  },

  isToResume: (): boolean => hasSignedIn,

  /** True if the interrupted case must be opened again before the user can open another case. */
  hasCase: (): boolean => hasSignedIn && isCaseLeft,

  /**
   * Opens the interrupted case again, once after each sign-in. If several cases were interrupted, opens only one of
   * them, and `waits` names the other cases.
   */
  async resume(isStillHere: () => boolean): Promise<Resumed | undefined> {
    if (!hasSignedIn) return undefined;
    hasSignedIn = false;
    const session = currentSession.select();
    const { userId } = session;
    const [waiting, gone]: [LeftCase[], LeftCase[]] = [[], []];
    let isOpen = false;
    for (const left of await selectLeft(userId)) {
      const outcome = isOpen ? 'waits' : await reopen(left, isStillHere);
      if (outcome === 'leftAgain') {
        // Try again when the user returns to the home page.
        hasSignedIn = true;
        return undefined;
      }
      if (outcome === 'open') isOpen = true;
      else if (outcome === 'waits') waiting.push(left);
      else if (outcome === 'gone') {
        gone.push(left);
        await dropEntries(session, left);
      } else await caseEntries.remove(userId, left.caseId);
    }
    const unfinished = await unfinishedPages.select(userId);
    const name = typeof unfinished?.caseId === 'number' ? `${nameReopened(unfinished.caseId)}: ` : '';
    const linesOf = (text = '') => text.split('\n').flatMap((line) => (line ? `${name}${line}` : []));
    const dropped = [
      ...noticeOf('msgEntriesDropped', linesOf(unfinished?.names)),
      ...noticeOf('msgScansDropped', linesOf(unfinished?.scans)),
      ...noticeOf('msgEntriesOfDeletedCase', nameLeft(gone)),
    ];
    await executeTransaction('customer', [
      ...unreadNotices.steps.add(userId, dropped),
      ...unfinishedPages.steps.remove(userId),
    ]);
    unfinishedWork.begin();
    const waits = noticeOf('msgEntriesWait', nameLeft(waiting));
    return { isOpen, waits };
  },
};
