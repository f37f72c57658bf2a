/**
 * What comes up by itself while the user is at work, and wants no answer. Where the next scan may come at any moment it
 * is a line on the page: a dialog would turn away every scan until somebody looks at the phone.
 */
import { interruptedVisit } from '../bl/case/interruptedVisit.ts';
import { oneNotice, unreadNotices } from '../bl/unreadNotices.ts';
import { showError } from '../core/dialogs.ts';
import { log } from '../core/log.ts';
import { NumberedError } from '../core/NumberedError.ts';
import { pageFramework } from '../core/pageFramework.ts';
import { toastMsg } from '../core/toastMsg.ts';
import type { UnreadNotice } from '../database/case/unreadNotices.ts';
import { currentSession, isSameUser, type User } from '../database/session/currentSession.ts';

/** `onRead`: its user has taken the line away. */
export type ShowLine = (told: string | NumberedError, onRead?: () => unknown) => unknown;

let showLine: ShowLine | undefined;

/** Called by each page that comes in. */
export function setNoticeLine(show: ShowLine | undefined): void {
  showLine = show;
}

/** Resolves when the user has read it, or need not. Whoever needs to know of a line, too, that it was read says so. */
export async function notify(error: unknown, onRead?: () => unknown): Promise<void> {
  if (showLine && error instanceof NumberedError) showLine(error, onRead);
  else if (await showError(error)) await onRead?.();
}

/** Where the page has no line for it, the text goes away by itself. */
export function tellInPassing(text: string): void {
  if (showLine) showLine(text);
  else toastMsg.showMsg(text);
}

function withSubject(subject: string, error: unknown): unknown {
  if (!(error instanceof NumberedError) || error.text.includes(subject)) return error;
  return new NumberedError(error.number, `${subject}: ${error.text}`, { cause: error });
}

const isAtWork = (user: User): boolean =>
  isSameUser(currentSession.select(), user) && pageFramework.currentPage !== 'login';

/** For what its user must read. Whoever is about to be signed in has no work yet. */
export async function tellOfWork(notice: NumberedError, owner?: User, subject = ''): Promise<void> {
  const user = owner ?? currentSession.select();
  if (!owner && pageFramework.currentPage === 'login') return notify(notice);
  await unreadNotices.keep(user, notice).catch(log);
  // At home he reads all at once.
  if (!isAtWork(user) || interruptedVisit.isToResume()) return;
  await notify(withSubject(subject, notice), () => unreadNotices.remove(user, notice).catch(log));
}

/** What the user has not read before he was signed out, with what there is to say now. */
export async function showUnread(others: readonly UnreadNotice[]): Promise<void> {
  const user = currentSession.select();
  const notice = oneNotice([...(await unreadNotices.read(user)), ...others]);
  if (notice && isAtWork(user)) await notify(notice, () => unreadNotices.remove(user, notice).catch(log));
}

interface News {
  /** Whoever has signed in since hears nothing of it, nor does a page on which nobody is signed in. */
  readonly isForPresentUser: () => boolean;
  readonly notify: (error: unknown) => Promise<void>;
  /** For what became of the user's work: it waits until he has read it. */
  readonly tellOfWork: (notice: NumberedError) => Promise<void>;
}

/**
 * For work that may end when its user has gone on: its news, failures among them, then says what it is about, if there
 * is anything to name. Gives nothing when the work fails.
 */
export async function withNews<T>(
  subject: () => string,
  work: (news: News) => Promise<T>,
): Promise<T | undefined> {
  const isStillHere = pageFramework.thisVisit();
  const begun = currentSession.select();
  const isForPresentUser = () => isAtWork(begun);
  const presentSubject = () => (isStillHere() ? '' : subject());
  const tell = async (error: unknown) => {
    if (!isForPresentUser()) log(error);
    else await notify(withSubject(presentSubject(), error));
  };
  try {
    return await work({
      isForPresentUser,
      notify: tell,
      tellOfWork: (notice) => tellOfWork(notice, begun, presentSubject()),
    });
  } catch (error) {
    void tell(error);
    return undefined;
  }
}
