/**
 * Everything that the app says or asks in a dialog of its own. A dialog never stops the program: each operation
 * gives a promise that settles when the user has answered, and callers that need not wait go on.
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
  /** Names the place in the program, so that a user can read it out to the support team. */
  readonly id?: string | undefined;
  /** "Yes" and "No" where there are no others. */
  readonly buttons?: readonly string[];
  /** The first button destroys something, so the second is the one that stands out, and that Enter presses. */
  readonly isDestructive?: boolean | undefined;
  /** No button has the focus or stands out: neither a key nor a careless tap is an answer. */
  readonly isForFingers?: boolean;
  /** The field that has the focus keeps it, and takes what is scanned meanwhile. */
  readonly isBesideFields?: boolean;
}

function buttonClass(position: number, { isDestructive, isForFingers }: Question): string {
  if (isDestructive && position === 0) return 'danger';
  return position === (isDestructive ? 1 : 0) && !isForFingers ? 'primary' : '';
}

/**
 * The page from which the dialog was opened may have gone in the meantime, and the focus with it. A field gets it back
 * from the browser, but without a caret once a button was tapped: all that is typed or scanned into it would be lost.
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

/** Shows the dialog over everything until it is closed. Gives the value of the pressed button; empty without one. */
export function showDialog(
  dialog: HTMLDialogElement,
  look = 'message',
  isBesideFields = false,
): Promise<string> {
  dialog.className = look;
  document.body.append(dialog);
  return new Promise((resolve) => {
    // Not only once the browser tells that the dialog has closed: the next scan may have begun by then.
    dialog.addEventListener('submit', (event) => {
      event.preventDefault();
      markInFront();
      dialog.close((event.submitter as HTMLButtonElement | null)?.value);
      returnFocus();
    });
    dialog.addEventListener('close', () => {
      dialog.remove();
      // It was closed without a button, and the page on which it was opened may have gone.
      if (document.activeElement === document.body) returnFocus();
      resolve(dialog.returnValue);
    });
    if (isBesideFields) {
      // Its own operation would give a button the focus. So would a tap, in the middle of a scan.
      dialog.open = true;
      dialog.addEventListener('mousedown', (event) => event.preventDefault());
    } else dialog.showModal();
    markInFront();
  });
}

/** Gives the position of the pressed button, or -1 when the dialog was closed without one. */
export async function ask(question: Question): Promise<number> {
  const { text, id, buttons = [label('lbl_yes'), label('lbl_no')] } = question;
  const { isDestructive, isForFingers, isBesideFields } = question;
  const dialog = document.createElement('dialog');
  dialog.setAttribute('role', 'alertdialog');
  // Screen readers read it out when the dialog opens.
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
 * A network that comes and goes fails again and again; the same words are never shown over themselves. Gives whether the
 * user has closed them.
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

/** True only for the first button: a dialog that is closed without a button means No. */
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

/** Before something is deleted for good, or what was entered is lost. */
export async function confirmDestruction(number: number, text: string): Promise<boolean> {
  const buttons = [label('lbl_OK'), label('lbl_cancel')];
  return (await ask({ text, id: String(number), buttons, isDestructive: true })) === 0;
}

/** Shows a failure that nothing else has dealt with, in the words that it carries. Gives whether its user has read it. */
export async function showError(error: unknown): Promise<boolean> {
  if (!(error instanceof NumberedError)) return alert(String(error));
  return error.number === undefined ? alert(error.text) : errorAlert(error.number, error.text);
}

/** The boundary around work that a screen starts: a failure is shown to the user, and ends here. */
export async function tryCatch(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    void showError(error);
  }
}

export const isDialogOpen = (): boolean =>
  typeof document !== 'undefined' && document.querySelector('dialog[open]') !== null;

/** No field of the page takes what is typed or scanned. */
export const areFieldsCovered = (): boolean => document.querySelector('dialog:modal') !== null;

/** Closes everything that lies over the pages, as if the user had answered nothing. */
export function dismissAllNotification(): void {
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog[open]')) dialog.close();
}
