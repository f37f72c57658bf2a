/**
 * Everything that the app says or asks in a dialog of its own. A dialog never stops the program: each operation
 * gives a promise that settles when the user has answered, and callers that need not wait go on.
 */
import { html, render } from 'lit-html';
import { hasLabels, label } from './labels.ts';
import { log } from './log.ts';
import { message } from './messages.ts';
import { NumberedError } from './NumberedError.ts';
import { trelvo } from './trelvo.ts';

const title = 'Trelvo';

/** Gives the position of the pressed button, or -1 when the dialog was closed without one. */
function ask(text: string, buttons: readonly string[]): Promise<number> {
  const dialog = document.createElement('dialog');
  dialog.className = 'message';
  dialog.setAttribute('role', 'alertdialog');
  // Screen readers read it out when the dialog opens.
  dialog.setAttribute('aria-label', text);
  render(
    html`<form method="dialog">
      <h2>${title}</h2>
      <p>${text}</p>
      <menu>
        ${buttons.map(
          (button, position) =>
            html`<button value=${position} class=${position === 0 ? 'primary' : ''}>${button}</button>`,
        )}
      </menu>
    </form>`,
    dialog,
  );
  document.body.append(dialog);
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      // The page from which it was opened may have gone in the meantime, and the focus with it.
      if (document.activeElement === document.body)
        document.querySelector<HTMLElement>('.page.current')?.focus();
      resolve(dialog.returnValue === '' ? -1 : Number(dialog.returnValue));
    });
    dialog.showModal();
  });
}

const okText = () => (hasLabels() ? label('lbl_OK') : 'OK');
const cancelText = () => (hasLabels() ? label('lbl_cancel') : 'Cancel');

const alerts = new Map<string, Promise<unknown>>();

/** A network that comes and goes fails again and again; the same words are never shown over themselves. */
export async function alert(text: string, buttonText?: string): Promise<void> {
  const shown = alerts.get(text) ?? ask(text, [(hasLabels() && buttonText) || okText()]);
  alerts.set(text, shown);
  await shown;
  alerts.delete(text);
}

/** The number names the place in the program, so that a user can read it out to the support team. */
export async function errorAlert(number: number, text: string, buttonText?: string): Promise<void> {
  if (trelvo.lastAjaxErrorThrown) log(trelvo.lastAjaxErrorThrown);
  trelvo.lastAjaxErrorThrown = '';
  await alert(`${text}\n\n${message('trelvoMsgId')}${number}`, buttonText);
}

/** True only for the first button: a dialog that is closed without a button means No. */
export async function confirm(number: number, text: string): Promise<boolean> {
  return confirmCustomLabels(number, text, `${okText()},${cancelText()}`);
}

/** The labels of the two buttons stand in one text, separated by ",", the yes button first. */
export async function confirmCustomLabels(number: number, text: string, labels: string): Promise<boolean> {
  return (await ask(`${text}\n\n${number}`, labels.split(','))) === 0;
}

/** Shows a failure that nothing else has dealt with, in the words that it carries. */
export async function showError(error: unknown): Promise<void> {
  if (!(error instanceof NumberedError)) return alert(String(error));
  return error.number === undefined ? alert(error.text) : errorAlert(error.number, error.text);
}

/** Closes everything that lies over the pages, as if the user had answered nothing. */
export function dismissAllNotification(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog[open]')) dialog.close();
}

interface Work<Value> {
  init: () => Value | Promise<Value>;
  error?: (error: unknown) => void | Promise<void>;
  complete?: () => void | Promise<void>;
}

/**
 * The boundary around work that a screen starts: a failure is shown to the user and ends there. Gives the value
 * of `init`, or false after a failure.
 */
export async function tryCatch<Value>({ init, error, complete }: Work<Value>): Promise<Value | false> {
  try {
    return await init();
  } catch (failure) {
    void showError(failure);
    await error?.(failure);
    return false;
  } finally {
    await complete?.();
  }
}
