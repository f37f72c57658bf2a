/** A dialog with a small form. Like a page, it is drawn from a record. */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { showDialog } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { namePopup, noteUnsaved } from './unsaved.ts';

interface Popup<Shown> {
  readonly id: string;
  readonly title: unknown;
  readonly record: Shown;
  /** `change` changes the record and draws the popup again. */
  readonly view: (record: Readonly<Shown>, change: (values: Partial<Shown>) => void) => TemplateResult;
  readonly okId: string;
  /** The key of the label for the OK button. */
  readonly okText?: string;
  /** Undefined if the popup has no Cancel button. */
  readonly cancelId?: string;
  readonly cancelText?: string;
  /** The OK button is disabled while this function returns false. */
  readonly isReady?: (record: Readonly<Shown>) => boolean;
  /**
   * Describes the unsaved entries. If the user is signed out before tapping OK, the next sign-in shows the description.
   */
  readonly unsaved?: (record: Readonly<Shown>) => string | undefined;
}

/** Returns the record after OK, or undefined if the user closes the popup in another way. */
export async function popup<Shown extends object>(description: Popup<Shown>): Promise<Shown | undefined> {
  const { id, title, record, view, isReady, unsaved } = description;
  const { okId, okText = 'lbl_OK', cancelId, cancelText = 'lbl_cancel' } = description;
  const dialog = document.createElement('dialog');
  dialog.id = id;
  dialog.setAttribute('aria-labelledby', `${id}_title`);
  const change = (values: Partial<Shown>) => {
    Object.assign(record, values);
    draw();
  };
  const draw = () => {
    noteUnsaved();
    render(
      html`<form method="dialog">
        <h2 id="${id}_title">${title}</h2>
        ${view(record, change)}
        <menu>
          <button id=${okId} class="primary" value="ok" ?disabled=${isReady?.(record) === false}
            >${label(okText)}</button>
          ${cancelId ? html`<button id=${cancelId} value="">${label(cancelText)}</button>` : nothing}
        </menu>
      </form>`,
      dialog,
    );
  };
  const close = unsaved ? namePopup(() => unsaved(record)) : () => undefined;
  draw();
  return (await showDialog(dialog).finally(close)) === 'ok' ? record : undefined;
}
