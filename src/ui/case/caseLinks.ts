/** The short ways from pages that lie deep within a case: to the case itself, and to what has been chosen so far. */
import { html, type TemplateResult } from 'lit-html';
import { currentCase } from '../../bl/case/openCase.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { icons } from '../icons.ts';

/** The marks of what the last save has refused are gone then; the next one sets them anew. */
function goToCase(): void {
  const openCase = currentCase.get();
  if (openCase) openCase.refusedTags = undefined;
  pageFramework.goToRight('#caseDetailList');
}

/** Stands in the page's `bottom`, beside what else is done there. */
export const backToCaseButton = (): TemplateResult =>
  html`<button class="btnBackToCase secondary" type="button"
    @click=${goToCase}>${label('btnBackToCase')}</button>`;

interface Cart {
  readonly id: string;
  /** Its label says what the cart holds. */
  readonly labelKey: string;
  readonly units: number;
  readonly countClass: string;
  /** Left out on the page of the cart itself. */
  readonly opens?: `#${string}`;
}

/** The `action` of a page on which the cart is filled or shown. */
export function cartButton({ id, labelKey, units, countClass, opens }: Cart): TemplateResult {
  const content = html`${icons.cart}<span class=${countClass}>${units}</span>`;
  const name = `${label(labelKey)}: ${units}`;
  return opens
    ? html`<button id=${id} class="action cart" type="button" aria-label=${name}
        @click=${() => pageFramework.goToLeft(opens)}>${content}</button>`
    : html`<span class="action cart" role="img" aria-label=${name}>${content}</span>`;
}

export const cartOfUsage = {
  id: 'lnkUsageCartIcon',
  labelKey: 'lbl_usage_list_and_signatures',
  countClass: 'usageCartCount',
};
