import { html } from 'lit-html';
import { account } from '../../bl/session/account.ts';
import { classLabel } from '../rows.ts';

/** Whose figures a report shows: always the user's own. */
export const reportRep = () =>
  html`<div class="listed"><span class="rep">${classLabel('lbl_rep')} ${account.fullName}</span></div>`;
