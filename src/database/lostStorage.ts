/**
 * Most callers say themselves what could not be stored. Some do not wait for an answer, and none can tell why;
 * when the device stores nothing any more, the user hears it here, whoever asked.
 */
import { alert } from '../core/dialogs.ts';
import { type DatabaseError, isOfKind } from './DatabaseError.ts';

const full = 'This device has no room left for your data. Free some storage, then try again.';
const gone =
  'Your local data cannot be reached. Make sure that this device has free storage, then close the app and open it again. If that does not help, call your support team.';
const setAside =
  'This version cannot read all data that are on this device. They are kept. Please call your company before you go on.';
const inPrivateWindow =
  'This is a private window, which keeps no data. Open Trelvo in an ordinary window of your browser.';

let isShown = false;

/** One failure rarely comes alone, but the user hears of it once. */
function tell(text: string): void {
  if (isShown) return;
  isShown = true;
  void alert(text).finally(() => {
    isShown = false;
  });
}

export function tellThatDataAreGone(): void {
  tell(gone);
}

/** Another build can read them, with all unsent work in them. */
export function tellThatDataAreSetAside(): void {
  tell(setAside);
}

export function warnOfLostStorage({ code }: DatabaseError): void {
  if (code === 'unavailable') tell(gone);
  if (code === 'private') tell(inPrivateWindow);
  // The browser's files report a full device as a failed write. Files that were lost have been opened anew by now.
  if (isOfKind(code, 'FULL') || isOfKind(code, 'IO_ERROR')) tell(full);
}
