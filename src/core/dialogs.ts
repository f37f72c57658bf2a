/**
 * All messages and questions that the app shows in dialogs. A dialog does not block the program: each function returns
 * a promise that settles when the user has answered.
 */
import { html, nothing, render } from 'lit-html';
import { markInFront } from './inFront.ts';
import { label } from './labels.ts';
import { log } from './log.ts';
import { message } from './messages.ts';
import { NumberedError } from './NumberedError.ts';
import { trelvo } from './trelvo.ts';

const title = 'Trelvo';

export interface Question {
  readonly text: string;
  /** Identifies the place in the program. Users read it out to the support team. */
  readonly id?: string | undefined;
  /** "Yes" and "No" if not given. */
  readonly buttons?: readonly string[];
  /** True if the first button destroys something. Then the second button is highlighted, and Enter presses it. */
  readonly isDestructive?: boolean | undefined;
  /** True if no button has the focus or is highlighted, so that neither a key nor a careless tap is an answer. */
  readonly isForFingers?: boolean;
  /** True if the focus stays in its field on the page, so that the user can scan while the dialog is open. */
  readonly isBesideFields?: boolean;
}

function buttonClass(position: number, { isDestructive, isForFingers }: Question): string {
  if (isDestructive && position === 0) return 'danger';
  return position === (isDestructive ? 1 : 0) && !isForFingers ? 'primary' : '';
}

/**
 * Returns the focus to the page after a dialog. If the page that opened the dialog is gone, the current page gets the
 * focus. A field gets the focus back from the browser, but after a tap on a button it has no caret, and typed or
 * scanned text would be lost. Such a field is focused again.
 */
function returnFocus(): void {
  const { activeElement } = document;
  if (activeElement === document.body) {
    document.querySelector<HTMLElement>('.page.current')?.focus();
  } else if (activeElement instanceof HTMLInputElement || activeElement instanceof HTMLTextAreaElement) {
    activeElement.blur();
    activeElement.focus({ preventScroll: true });
  }
}

/** Shows the dialog above everything until it is closed. Returns the pressed button's value, or an empty text. */
export function showDialog(
  dialog: HTMLDialogElement,
  look = 'message',
  isBesideFields = false,
): Promise<string> {
  dialog.className = look;
  document.body.append(dialog);
  return new Promise((resolve) => {
    // The focus is returned here and not in the "close" event, because the next scan may begin before that event.
    dialog.addEventListener('submit', (event) => {
      event.preventDefault();
      markInFront();
      dialog.close((event.submitter as HTMLButtonElement | null)?.value);
      returnFocus();
    });
    dialog.addEventListener('close', () => {
      dialog.remove();
      // The dialog was closed without a button, and the page that opened it may be gone.
      if (document.activeElement === document.body) returnFocus();
      resolve(dialog.returnValue);
    });
    if (isBesideFields) {
      // `show()` would move the focus to a button. So would a tap on the dialog, even in the middle of a scan.
      dialog.open = true;
      dialog.addEventListener('mousedown', (event) => event.preventDefault());
    } else dialog.showModal();
    markInFront();
  });
}

/** Returns the position of the pressed button, or -1 if the dialog was closed without a button. */
export async function ask(question: Question): Promise<number> {
  const { text, id, buttons = [label('lbl_yes'), label('lbl_no')] } = question;
  const { isDestructive, isForFingers, isBesideFields } = question;
  const dialog = document.createElement('dialog');
  dialog.setAttribute('role', 'alertdialog');
  // Screen readers read this label out when the dialog opens.
  dialog.setAttribute('aria-label', text);
  render(
    html`<form method="dialog">
      <h2>${title}</h2>
      <p tabindex=${isForFingers ? -1 : nothing} ?autofocus=${isForFingers}>${text}</p>
      ${id ? html`<small>${id}</small>` : nothing}
      <menu>
        ${buttons.map(
          (button, position) =>
            html`<button value=${position} class=${buttonClass(position, question)}
              ?autofocus=${isDestructive && position === 1}>${button}</button>`,
        )}
      </menu>
    </form>`,
    dialog,
  );
  const answer = await showDialog(dialog, 'message', isBesideFields);
  return answer === '' ? -1 : Number(answer);
}

const alerts = new Map<string, Promise<number>>();

/**
 * Shows a message, unless the same message is still open: a bad network can cause the same error again and again.
 * Returns true if the user has pressed the button.
 */
async function tell(text: string, buttonText?: string, id?: string): Promise<boolean> {
  const key = `${text} ${id}`;
  const shown = alerts.get(key) ?? ask({ text, id, buttons: [buttonText || label('lbl_OK')] });
  alerts.set(key, shown);
  const position = await shown;
  alerts.delete(key);
  return position >= 0;
}

export const alert = (text: string, buttonText?: string): Promise<boolean> => tell(text, buttonText);

export async function errorAlert(number: number, text: string, buttonText?: string): Promise<boolean> {
  if (trelvo.lastAjaxErrorThrown) log(trelvo.lastAjaxErrorThrown);
  trelvo.lastAjaxErrorThrown = '';
  return tell(text, buttonText, `${message('trelvoMsgId')}${number}`);
}

/** Returns true only if the first button was pressed. Closing the dialog without a button means No. */
export function confirm(number: number, text: string): Promise<boolean> {
  return confirmCustomLabels(number, text, [label('lbl_OK'), label('lbl_cancel')]);
}

export async function confirmCustomLabels(
  number: number,
  text: string,
  buttons: readonly [yes: string, no: string],
): Promise<boolean> {
  return (await ask({ text, id: String(number), buttons })) === 0;
}

/** Asks before something is deleted for good, or before entered data are lost. */
export async function confirmDestruction(number: number, text: string): Promise<boolean> {
  const buttons = [label('lbl_OK'), label('lbl_cancel')];
  return (await ask({ text, id: String(number), buttons, isDestructive: true })) === 0;
}

/** Shows the message of an error that no other code has handled. Returns true if the user has pressed the button. */
export async function showError(error: unknown): Promise<boolean> {
  if (!(error instanceof NumberedError)) return alert(String(error));
  return error.number === undefined ? alert(error.text) : errorAlert(error.number, error.text);
}

/** Runs work that a screen starts. An error is shown to the user, and is not thrown again. */
export async function tryCatch(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    void showError(error);
  }
}

export const isDialogOpen = (): boolean =>
  typeof document !== 'undefined' && document.querySelector('dialog[open]') !== null;

/** True if a dialog prevents typing and scanning into the fields of the page. */
export const areFieldsCovered = (): boolean => document.querySelector('dialog:modal') !== null;

/** Closes all dialogs, as if the user had closed them without a button. */
export function dismissAllNotification(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog[open]')) dialog.close();
}
