import { html } from 'lit-html';
import { account } from '../../bl/session/account.ts';
import { classLabel } from '../rows.ts';

/** Shows the name of the user, because reports contain only the user's own cases. */
export const reportRep = () =>
  html`<div class="listed"><span class="rep">${classLabel('lbl_rep')} ${account.fullName}</span></div>`;
