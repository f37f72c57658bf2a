/**
 * Shows messages and questions in dialogs. The app continues to run while a dialog is open. The functions resolve when
 * the dialog is closed.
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
  /** The number below the text, which users read out to the support team. */
  readonly id?: string | undefined;
  /** The texts of the buttons, by default "Yes" and "No". */
  readonly buttons?: readonly string[];
  /** True if the first button deletes something. The second button is then highlighted, and Enter presses it. */
  readonly isDestructive?: boolean | undefined;
  /**
   * True if no button is highlighted or has the focus, so that the Enter key of a barcode scanner does not answer the
   * question.
   */
  readonly isForFingers?: boolean;
  /** True if a text field on the page keeps the focus, so that the user can scan while the dialog is open. */
  readonly isBesideFields?: boolean;
}

function buttonClass(position: number, { isDestructive, isForFingers }: Question): string {
  if (isDestructive && position === 0) return 'danger';
  return position === (isDestructive ? 1 : 0) && !isForFingers ? 'primary' : '';
}

/**
 * Moves the focus back to the page after a dialog. If no element has the focus, the current page gets the focus. If a
 * text field has the focus, the field is focused again: after a tap on a button, the field has no caret, and scanned
 * text would be lost.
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

/**
 * Shows the dialog above the pages. Resolves with the value of the pressed button, or with an empty text if the dialog
 * was closed without a button.
 */
export function showDialog(
  dialog: HTMLDialogElement,
  look = 'message',
  isBesideFields = false,
): Promise<string> {
  dialog.className = look;
  document.body.append(dialog);
  return new Promise((resolve) => {
    // The focus is moved back here and not in the "close" event, because the next scan may begin before that event.
    dialog.addEventListener('submit', (event) => {
      event.preventDefault();
      markInFront();
      dialog.close((event.submitter as HTMLButtonElement | null)?.value);
      returnFocus();
    });
    dialog.addEventListener('close', () => {
      dialog.remove();
      // If the dialog was closed without a button, the focus has not been moved back yet.
      if (document.activeElement === document.body) returnFocus();
      resolve(dialog.returnValue);
    });
    if (isBesideFields) {
      // `show()` and a tap on the dialog would both take the focus away from the field.
      dialog.open = true;
      dialog.addEventListener('mousedown', (event) => event.preventDefault());
    } else dialog.showModal();
    markInFront();
  });
}

/** Resolves with the index of the pressed button, or with -1 if no button was pressed. */
export async function ask(question: Question): Promise<number> {
  const { text, id, buttons = [label('lbl_yes'), label('lbl_no')] } = question;
  const { isDestructive, isForFingers, isBesideFields } = question;
  // iPhones move the focus to an element with `autofocus` even if the dialog is not modal and a field has the focus.
  const takesFocus = isForFingers && !isBesideFields;
  const dialog = document.createElement('dialog');
  dialog.setAttribute('role', 'alertdialog');
  dialog.setAttribute('aria-label', text);
  render(
    html`<form method="dialog">
      <h2>${title}</h2>
      <p tabindex=${isForFingers ? -1 : nothing} ?autofocus=${takesFocus}>${text}</p>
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
 * Shows a message with one button. A message that is still open is not shown again, because a bad network can cause the
 * same error many times. Resolves with true if the user has pressed the button.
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

/** Asks a question with "OK" and "Cancel". Resolves with true if the user has pressed "OK". */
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

/** Asks whether something may be deleted for good, or whether unsaved entries may be lost. */
export async function confirmDestruction(number: number, text: string): Promise<boolean> {
  const buttons = [label('lbl_OK'), label('lbl_cancel')];
  return (await ask({ text, id: String(number), buttons, isDestructive: true })) === 0;
}

/** Resolves with true if the user has pressed the button. */
export async function showError(error: unknown): Promise<boolean> {
  if (!(error instanceof NumberedError)) return alert(String(error));
  return error.number === undefined ? alert(error.text) : errorAlert(error.number, error.text);
}

/** Runs the work. An error is shown to the user, and is not thrown again. */
export async function tryCatch(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    void showError(error);
  }
}

export const isDialogOpen = (): boolean =>
  typeof document !== 'undefined' && document.querySelector('dialog[open]') !== null;

/** True if an open dialog prevents typing and scanning into the fields of the page. */
export const areFieldsCovered = (): boolean => document.querySelector('dialog:modal') !== null;

/** Closes all dialogs as if the user had not pressed a button. */
export function dismissAllNotification(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog[open]')) dialog.close();
}
