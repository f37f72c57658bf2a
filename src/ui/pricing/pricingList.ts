/** The price list: the used units of the open case with their prices, and the totals. */
import './pricing.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { isCaseLocked, lockedFields } from '../../bl/case/lockedFields.ts';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { caseAmount } from '../../bl/pricing/caseAmount.ts';
import {
  getEntriesCommitted,
  hasUnsavedUsage,
  haveOneCurrency,
  lineTotal,
  netPrice,
} from '../../bl/pricing/pricing.ts';
import { readAmount } from '../../core/amounts.ts';
import { showError, tryCatch } from '../../core/dialogs.ts';
import { isUsagePassedOn } from '../../core/enums.ts';
import { failureError } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { inParts } from '../../core/lists.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { itemOfLine, itemText } from '../case/itemLine.ts';
import { inSight } from '../inSight.ts';
import { amountRow, classLabel, emptyRow, tapRow, valueRow } from '../rows.ts';
import { openPriceLookup } from './openPricing.ts';
import { openPricingItem } from './pricingItem.ts';

interface PricingList {
  /** Undefined until the lines are read. */
  readonly lines: readonly UsageLine[] | undefined;
  readonly hasUnsaved: boolean;
  /** The freight while the user is typing it. Afterwards, the freight is part of the case. */
  readonly typedFreight: number | undefined;
  /** True while the price lookup is being opened. Its button is then disabled. */
  readonly isOpening: boolean;
}

function pricedLine(openCase: OpenCase, line: UsageLine): TemplateResult {
  const parts = {
    name: html`<span class="itemText">${itemText(itemOfLine(line))}</span>`,
    value: html`<strong>${caseAmount(openCase, lineTotal(line), line.currencyCode)}</strong>
      <span>${label('lbl_quantity')}: ${line.quantity}</span>`,
  };
  if (isCaseLocked(openCase)) return valueRow(parts);
  return tapRow({
    ...parts,
    id: `line${line.id.split(',')[0]}`,
    kind: 'next',
    onTap: () => openPricingItem(openCase, line),
  });
}

const total = (key: string, valueId: string, amount: string) =>
  valueRow({ name: classLabel(key), value: html`<strong>${amount}</strong>`, valueId });

function totals(openCase: OpenCase, lines: readonly UsageLine[], typedFreight: number | undefined) {
  const { record, usageStatus } = openCase;
  const net = netPrice(lines);
  const hasSum = haveOneCurrency(openCase, lines);
  const freight = typedFreight ?? record.freight;
  // After the prices are locked, show the total that the server has sent.
  const [totalId, amount] = isUsagePassedOn(usageStatus)
    ? ['lblPricingTotalLocked', record.totalPrice]
    : ['lblPricingTotal', net];
  return html`<ul id="ulPriceList" class="list">
    ${hasSum ? total('lbl_netPrice', 'lblNetPrice', caseAmount(openCase, net)) : nothing}
    ${amountRow({
      id: 'txtPricingFreight',
      name: label('lbl_freight'),
      value: record.freight || undefined,
      isLocked: lockedFields(openCase).has('freight'),
      onType: (text) => pricingPage.change({ typedFreight: readAmount(text) ?? 0 }),
      onChange(entered = 0) {
        pricingPage.change({ typedFreight: undefined });
        changeCase(openCase, { freight: entered });
      },
    })}
    ${hasSum ? total('lbl_total', totalId, caseAmount(openCase, amount + freight)) : nothing}
  </ul>`;
}

async function lookUpPrices(openCase: OpenCase): Promise<void> {
  pricingPage.change({ isOpening: true });
  await tryCatch(() => openPriceLookup(openCase));
  pricingPage.change({ isOpening: false });
}

export const pricingPage: CasePage<PricingList> = casePage<PricingList>({
  id: 'caseDetailList_pricing',
  record: { lines: undefined, hasUnsaved: false, typedFreight: undefined, isOpening: false },
  backId: 'backBtnCaseDetailList_pricing',
  action: (openCase, { isOpening }) =>
    openCase.settings.isPriceLookupEnabled && !isCaseLocked(openCase)
      ? html`<button id="btnPriceUpdate" type="button" class="action" ?disabled=${isOpening}
          aria-label=${label('lbl_PriceLookupandCapEdit')} @click=${() => lookUpPrices(openCase)}
          >${label('lbl_price_lookup')}</button>`
      : undefined,
  body(openCase, { lines, hasUnsaved, typedFreight }) {
    if (!lines) return html`<div class="content"></div>`;
    return html`<div class="content">
      ${hasUnsaved ? html`<p id="pricingUnsavedUsage" class="hint open">${label('pricingUnsavedUsage')}</p>` : nothing}
      <h2 class="lbl_pricing">${label('lbl_pricing')}</h2>
      <div id="ulPricingUsageItemsList" class="list priced">
        ${inParts(lines, 30).map(
          (part) =>
            html`<ul ${inSight(part.length, () => part.map((line) => pricedLine(openCase, line)))}></ul>`,
        )}
        ${lines.length === 0 ? html`<ul>${emptyRow(lines, 'lbl_no_entered_items')}</ul>` : nothing}
      </div>
      ${totals(openCase, lines, typedFreight)}
    </div>`;
  },
  async read(openCase) {
    try {
      const [lines, hasUnsaved] = await Promise.all([
        getEntriesCommitted(openCase),
        hasUnsavedUsage(openCase),
      ]);
      return { lines, hasUnsaved };
    } catch (error) {
      void showError(failureError([1055, 'msgErrorCaseDetailLoad'], error));
      return {};
    }
  },
});
