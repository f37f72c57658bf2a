/** A question that takes more than a button to answer: a small form over the page, with a record of its own. */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { showDialog } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { namePopup, noteUnsaved } from './unsaved.ts';

interface Popup<Shown> {
  readonly id: string;
  readonly title: unknown;
  readonly record: Shown;
  /** `change` changes the record and draws. */
  readonly view: (record: Readonly<Shown>, change: (values: Partial<Shown>) => void) => TemplateResult;
  readonly okId: string;
  /** Key of its label, where the button says something else than "OK". */
  readonly okText?: string;
  /** Left out where the popup is only closed. */
  readonly cancelId?: string;
  /** Key of its label, where the button says something else than "Cancel". */
  readonly cancelText?: string;
  /** OK waits until this holds. */
  readonly isReady?: (record: Readonly<Shown>) => boolean;
  /** Names what only OK saves, for when its user is signed out before. */
  readonly unsaved?: (record: Readonly<Shown>) => string | undefined;
}

/** Gives the record as it stands at OK; nothing when the user leaves it at that. */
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
