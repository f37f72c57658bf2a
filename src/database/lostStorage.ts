/**
 * Tells the user that the device cannot store data any more. The callers of the database do not know the cause of an
 * error, and some of them do not wait for the result.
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

/** Shows the text, unless an earlier text is still on the screen. One cause often makes several statements fail. */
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

/**
 * Tells the user that the data on the device were encrypted with another passphrase. A build with that passphrase can
 * still read them, including all unsent work.
 */
export function tellThatDataAreSetAside(): void {
  tell(setAside);
}

export function warnOfLostStorage({ code }: DatabaseError): void {
  if (code === 'unavailable') tell(gone);
  if (code === 'private') tell(inPrivateWindow);
  // Here, an IO_ERROR means that the device is full. If the files were lost, `inTurn` has opened them again.
  if (isOfKind(code, 'FULL') || isOfKind(code, 'IO_ERROR')) tell(full);
}
