/**
 * What comes up by itself while the user is at work, and wants no answer. Where the next scan may come at any moment it
 * is a line on the page: a dialog would turn away every scan until somebody looks at the phone.
 */
import { showError } from '../core/dialogs.ts';
import { isSameId } from '../core/id.ts';
import { log } from '../core/log.ts';
import { NumberedError } from '../core/NumberedError.ts';
import { pageFramework } from '../core/pageFramework.ts';
import { toastMsg } from '../core/toastMsg.ts';
import { currentSession } from '../database/session/currentSession.ts';

type ShowLine = (text: string) => unknown;

let showLine: ShowLine | undefined;

/** Called by each page that comes in. */
export function setNoticeLine(show: ShowLine | undefined): void {
  showLine = show;
}

/** Resolves when the user has read it, or need not. */
export async function notify(error: unknown): Promise<void> {
  if (showLine && error instanceof NumberedError) showLine(error.message);
  else await showError(error);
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

interface News {
  /** Whoever has signed in since hears nothing of it, nor does a page on which nobody is signed in. */
  readonly isForPresentUser: () => boolean;
  readonly notify: (error: unknown) => Promise<void>;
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
  const isForPresentUser = () => {
    const { customer, userId } = currentSession.select();
    const isSameUser = customer === begun.customer && isSameId(userId, begun.userId);
    return isSameUser && pageFramework.currentPage !== 'login';
  };
  const tell = async (error: unknown) => {
    if (!isForPresentUser()) log(error);
    else await notify(isStillHere() ? error : withSubject(subject(), error));
  };
  try {
    return await work({ isForPresentUser, notify: tell });
  } catch (error) {
    void tell(error);
    return undefined;
  }
}
