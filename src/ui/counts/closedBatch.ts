/** If the server has closed a batch, asks the user whether to send the units in a new batch. */
import { html, render } from 'lit-html';
import type { ClosedBatchChoice } from '../../bl/counts/warehouseCount.ts';
import { showDialog } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';

const buttons: readonly [choice: ClosedBatchChoice, id: string, key: string][] = [
  ['new', 'setCommit1', 'lbl_yes'],
  ['append', 'setCommit2', 'lbl_no'],
  ['cancel', 'setCommit0', 'lbl_cancel'],
];

const isSignedOut = () => pageFramework.currentPage === 'login';

/**
 * Returns undefined if the user is signed out before answering. `place`: the name of the counted place if the user has
 * left its page. The question then begins with this name.
 */
export async function askAboutClosedBatch(
  createdDate: string,
  place = '',
): Promise<ClosedBatchChoice | undefined> {
  if (isSignedOut()) return undefined;
  const dialog = document.createElement('dialog');
  dialog.id = 'closedAuditWarningButtons';
  dialog.setAttribute('role', 'alertdialog');
  const question = `${message('msgCustomHTMLButtons').replaceAll('<br>', '\n')}\u00A0${new Date(createdDate)}`;
  const text = place ? `${place}: ${question}` : question;
  dialog.setAttribute('aria-label', text);
  render(
    html`<form method="dialog">
      <h2>Trelvo</h2>
      <p>${text}</p>
      <menu class="choices">
        ${buttons.map(([choice, id, key]) => html`<button id=${id} value=${choice}>${label(key)}</button>`)}
      </menu>
    </form>`,
    dialog,
  );
  const choice = await showDialog(dialog);
  return isSignedOut() ? undefined : ((choice || 'cancel') as ClosedBatchChoice);
}
