import { html, type TemplateResult } from 'lit-html';
import { pickLists } from '../../bl/lists/pickLists.ts';
import { classLabel } from '../rows.ts';

/** Draws the name of the representative whose cases the page shows, or of a group such as "All Sales Reps". */
export function repLine(viewBy: string): TemplateResult {
  const name = pickLists.viewBy.find(({ id }) => String(id) === viewBy)?.name;
  return html`<span class="rep">${classLabel('lbl_rep')} <span class="lblCaseViewSalesRep">${name}</span></span>`;
}
