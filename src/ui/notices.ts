/**
 * Shows messages that can appear at any time, for example that a case was not saved. Pages for scanning show them as
 * lines on the page, because the user cannot scan while a dialog is open. Other pages show dialogs.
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

/** Returns a function that removes the line. `onRead` is called when the user has tapped the line to remove it. */
export type ShowLine = (told: string | NumberedError, onRead?: () => unknown) => () => void;

let showLine: ShowLine | undefined;

/** If `show` is undefined, the open page shows messages in dialogs. */
export function setNoticeLine(show: ShowLine | undefined): void {
  showLine = show;
}

/** Resolves when the user has closed the dialog, or at once if the page shows messages as lines. */
export async function notify(error: unknown, onRead?: () => unknown): Promise<void> {
  if (showLine && error instanceof NumberedError) showLine(error, onRead);
  else if (await showError(error)) await onRead?.();
}

/** Shows a text that the user does not have to confirm. Returns a function that removes the text. */
export function tellInPassing(text: string): () => void {
  if (showLine) return showLine(text);
  toastMsg.showMsg(text);
  return () => toastMsg.withdraw(text);
}

function withSubject(subject: string, error: unknown): unknown {
  if (!(error instanceof NumberedError) || error.text.includes(subject)) return error;
  return new NumberedError(error.number, `${subject}: ${error.text}`, { cause: error });
}

const isAtWork = (user: User): boolean =>
  isSameUser(currentSession.select(), user) && pageFramework.currentPage !== 'login';

/**
 * Shows a notice about the work of `owner` (by default the current user), and stores the notice until this user has
 * read it. On the sign-in page, a notice without `owner` is not stored, because no user is signed in. `subject` names
 * the case or count.
 */
export async function tellOfWork(notice: NumberedError, owner?: User, subject = ''): Promise<void> {
  const user = owner ?? currentSession.select();
  if (!owner && pageFramework.currentPage === 'login') return notify(notice);
  await unreadNotices.keep(user, notice).catch(log);
  // Do not show the notice yet if `user` is not signed in, or if the home page is about to show all stored notices.
  if (!isAtWork(user) || interruptedVisit.isToResume()) return;
  await notify(withSubject(subject, notice), () => unreadNotices.remove(user, notice).catch(log));
}

/** Shows all stored notices of the user and `others` in one message. */
export async function showUnread(others: readonly UnreadNotice[]): Promise<void> {
  const user = currentSession.select();
  const notice = oneNotice([...(await unreadNotices.read(user)), ...others]);
  if (notice && isAtWork(user)) await notify(notice, () => unreadNotices.remove(user, notice).catch(log));
}

interface News {
  /** True if the user who started the work is still signed in. */
  readonly isForPresentUser: () => boolean;
  readonly notify: (error: unknown) => Promise<void>;
  readonly tellOfWork: (notice: NumberedError) => Promise<void>;
}

/**
 * Runs work that continues if the user leaves the page. On other pages, the messages begin with `subject`, for example
 * "Case # 2104". Returns undefined if the work fails.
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
