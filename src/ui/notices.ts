/**
 * What comes up by itself while the user is at work, and wants no answer. Where the next scan may come at any moment it
 * is a line on the page: a dialog would turn away every scan until somebody looks at the phone.
 */
import { showError } from '../core/dialogs.ts';
import { NumberedError } from '../core/NumberedError.ts';
import { toastMsg } from '../core/toastMsg.ts';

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
