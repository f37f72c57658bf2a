/** The list from which the user chooses a discrepancy code, which is the reason for a price. */
import { html, render } from 'lit-html';
import { showDialog } from '../../core/dialogs.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import type { PriceCode } from '../../database/lists/priceExceptionCodes.ts';

interface CodeList {
  readonly id: string;
  readonly listId: string;
  readonly closeId: string;
  readonly codes: readonly PriceCode[];
  /** The id of the chosen code, or "" if there is none. */
  readonly chosen: Id;
}

/** Returns undefined if the user closes the list without choosing a code. */
export async function chooseCode(list: CodeList): Promise<PriceCode | undefined> {
  const { id, listId, closeId, codes, chosen } = list;
  const dialog = document.createElement('dialog');
  dialog.id = id;
  dialog.setAttribute('aria-labelledby', `${id}_title`);
  const row = (code: PriceCode) =>
    html`<li><button class="row" value=${code.id} aria-pressed=${chosen !== '' && isSameId(code.id, chosen)}
      >${code.name}</button></li>`;
  render(
    html`<form method="dialog">
      <h2 id="${id}_title">${label('lbl_pricing_item_discrepancy_code')}</h2>
      <ul id=${listId} class="choices">${codes.map(row)}</ul>
      <menu><button id=${closeId} value="">${label('txt_close')}</button></menu>
    </form>`,
    dialog,
  );
  const answer = await showDialog(dialog);
  const code = answer === '' ? undefined : codes.find((one) => String(one.id) === answer);
  if (code) toastMsg.selected(code.name);
  return code;
}
