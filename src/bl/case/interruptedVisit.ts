/**
 * What becomes of a user's work when he is signed out in the middle of it, or the phone ends the app. What he has entered in
 * a case is on the device (`unsavedEntries`), and after his next sign-in the case is open again, as the company has it by now,
 * with his entries over it. What he has recorded of the used units is saved, and sent.
 * What stood on a page that has a button of its own to save it can only be named (`unfinishedWork`).
 */
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { within } from '../../core/timeLimit.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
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
import { openStoredCase } from './openStoredCase.ts';
import { unfinishedWork } from './unfinishedWork.ts';
import { type Entries, readEntries } from './unsavedEntries.ts';
import { loadWaitingPhotos } from './waitingPhotos.ts';

interface LeftCase {
  readonly caseId: number;
  /** For a new case, which is nowhere else. */
  readonly entries: Entries | undefined;
  /** Of all that is unsaved in it. */
  readonly names: readonly string[];
}

/** The one that was open last comes first. */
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

/** Milliseconds. So long the user waits for the case as the company has it by now. */
const patience = 5000;

/**
 * The number under which the device has the case, after what is unsent of it has been sent, and the rest fetched, if there
 * was time for that. Rejects with `DeletedCase` once the server does not have it any more.
 */
async function bringUpToDate(caseId: number): Promise<number> {
  const session = currentSession.select();
  let storedId = caseId;
  const update = async () => {
    const isUnsent = await caseHeaders.selectNoSaveUsage(session.userId, caseId);
    if (isUnsent && !wasTried(session, caseId)) {
      const sent = await uploadCase(session, caseId);
      const { result, notice } = sent;
      if (notice instanceof DeletedCase) throw notice;
      // That it could not be sent its mark says.
      if (notice && result !== 'notSent') {
        void onScreen.notice.raise(noticeOfCase(notice, sent.caseId, result), session);
      }
      storedId = sent.caseId;
    }
    storedId = Number(await downloadCase(storedId));
  };
  if (isAskedAbout(caseId)) throw new DeletedCase();
  // Its user has been asked, and keeps it.
  if (!isOnline() || (await keptCases.has(session.userId, caseId))) return caseId;
  await within(patience, update()).catch((error: unknown) => {
    if (error instanceof DeletedCase) throw error;
    log(error);
  });
  return storedId;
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
    // The case that the user has opened elsewhere stays.
    if (!isStillHere()) return 'leftAgain';
    return (await openStoredCase(storedId)) ? 'open' : 'waits';
  } catch (error) {
    log(error);
    return error instanceof DeletedCase ? 'gone' : 'waits';
  }
}

const noticeOf = (key: string, lines: readonly string[]): UnreadNotice[] =>
  lines.length > 0 ? [partOf({ number: undefined, text: message(key, lines.join('\n')) })] : [];

/**
 * The company has deleted the case. What its user has entered goes, unless he still has something to send: that stays until
 * he has answered the question.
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

interface Resumed {
  readonly isOpen: boolean;
  readonly waits: readonly UnreadNotice[];
}

let hasSignedIn = false;
let isCaseLeft = false;

export const interruptedVisit = {
  /** Before anything is sent for the user who has signed in. */
  async signIn(session: Session): Promise<void> {
    const { userId } = session;
    await interruptedUsage.saveAll(userId);
    isCaseLeft = (await selectLeft(userId)).length > 0;
    await loadWaitingPhotos(session);
    hasSignedIn = true;
  },

  isToResume: (): boolean => hasSignedIn,

  /** Nothing else may be opened before it. */
  hasCase: (): boolean => hasSignedIn && isCaseLeft,

  /** Once after each sign-in. Opens the user's case again. Others wait until he does, and are named. */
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
        // He finds it when he is at home again.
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
    const name = typeof unfinished?.caseId === 'number' ? `${nameCase(unfinished.caseId)}: ` : '';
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
