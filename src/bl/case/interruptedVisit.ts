/**
 * What becomes of a user's work when he is signed out in the middle of it, or the phone ends the app. What he has entered in
 * a case is on the device (`unsavedEntries`, `heldUsage`), and after his next sign-in the case is open as he has left it.
 * What stood on a page that has a button of its own to save it can only be named (`unfinishedWork`).
 */
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { unfinishedPages } from '../../database/case/unfinishedPages.ts';
import { type UnreadNotice, unreadNotices } from '../../database/case/unreadNotices.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { heldUsage } from '../../database/usage/heldUsage.ts';
import { DeletedCase, requestCase } from '../../synchronization/case/requestCase.ts';
import { nameUnit } from '../../synchronization/usage/nameUnits.ts';
import { partOf } from '../unreadNotices.ts';
import { holdUsage } from '../usage/takeUpUsage.ts';
import { downloadCase } from './downloadCase.ts';
import { nameEntries } from './entryNames.ts';
import { nameCase } from './nameCase.ts';
import { resumeNewCase } from './newCase.ts';
import { openStoredCase, readCase } from './openStoredCase.ts';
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
  const [unfinished, stored, held] = await Promise.all([
    unfinishedPages.select(userId),
    caseEntries.selectAll(userId),
    heldUsage.selectAll(userId),
  ]);
  const ids = [unfinished?.caseId, ...[...stored, ...held].map(({ caseId }) => caseId)];
  return [...new Set(ids)].flatMap((caseId) => {
    const row = stored.find((one) => one.caseId === caseId);
    if (typeof caseId !== 'number' || (caseId === 0 && !row)) return [];
    const entries = row && readEntries(row.entries);
    const units = held.filter((unit) => unit.caseId === caseId).map(nameUnit);
    return { caseId, entries, names: [...(entries ? nameEntries(entries) : []), ...units] };
  });
}

/** The number under which the device has the case. Rejects with `DeletedCase` once the server does not give it any more. */
async function findCase(caseId: number): Promise<number> {
  if (await readCase(caseId)) return caseId;
  // An update of the app takes away what the server has.
  const storedId = Number(await downloadCase(caseId));
  if (!(await readCase(storedId))) await requestCase(currentSession.select(), caseId);
  return storedId;
}

type Outcome = 'open' | 'waits' | 'gone' | 'leftAgain';

async function reopen({ caseId, entries }: LeftCase, isStillHere: () => boolean): Promise<Outcome> {
  try {
    if (caseId === 0) {
      if (!entries) return 'gone';
      await resumeNewCase(entries);
      return 'open';
    }
    const storedId = await findCase(caseId);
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

const nameLeft = ({ caseId, names }: LeftCase) => `${nameCase(caseId)}: ${names.join('; ')}`;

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
    for (const caseId of await heldUsage.selectLeft(userId)) await holdUsage(session, caseId);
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
    const { userId } = currentSession.select();
    const waiting: LeftCase[] = [];
    const gone: LeftCase[] = [];
    let isOpen = false;
    for (const left of await selectLeft(userId)) {
      const outcome = isOpen ? 'waits' : await reopen(left, isStillHere);
      if (outcome === 'leftAgain') {
        // He finds it when he is at home again.
        hasSignedIn = true;
        return undefined;
      }
      if (outcome === 'open') isOpen = true;
      else (outcome === 'gone' ? gone : waiting).push(left);
    }
    const unfinished = await unfinishedPages.select(userId);
    const pages = unfinished?.names.split('\n') ?? [];
    const name = typeof unfinished?.caseId === 'number' ? `${nameCase(unfinished.caseId)}: ` : '';
    const dropped = noticeOf('msgEntriesDropped', [
      ...pages.map((page) => `${name}${page}`),
      ...gone.map(nameLeft),
    ]);
    await executeTransaction('customer', [
      ...unreadNotices.steps.add(userId, dropped),
      ...unfinishedPages.steps.remove(userId),
      ...gone.flatMap(({ caseId }) => [
        ...caseEntries.steps.remove(userId, caseId),
        ...heldUsage.steps.removeByCaseId(userId, caseId),
      ]),
    ]);
    unfinishedWork.begin();
    const waits = noticeOf('msgEntriesWait', waiting.filter(({ names }) => names.length > 0).map(nameLeft));
    return { isOpen, waits };
  },
};
