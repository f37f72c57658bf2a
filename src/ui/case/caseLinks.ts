/** Buttons that open the case page or the cart from other pages of the case. */
import { html, type TemplateResult } from 'lit-html';
import { currentCase } from '../../bl/case/openCase.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { icons } from '../icons.ts';

/** Opens the case page, and clears the errors that the last save has found in the tags of used units. */
function goToCase(): void {
  const openCase = currentCase.get();
  if (openCase) openCase.refusedTags = undefined;
  pageFramework.goToRight('#caseDetailList');
}

export const backToCaseButton = (): TemplateResult =>
  html`<button class="btnBackToCase secondary" type="button"
    @click=${goToCase}>${label('btnBackToCase')}</button>`;

interface Cart {
  readonly id: string;
  /** The key of the label that says what is in the cart. */
  readonly labelKey: string;
  readonly units: number;
  readonly countClass: string;
  /** The page that a tap opens. Undefined on the page that already shows the cart. */
  readonly opens?: `#${string}`;
}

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
