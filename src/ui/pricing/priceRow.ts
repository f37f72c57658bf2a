/** Draws a used unit on the page of the price lookup, and the totals of a locked case. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { caseAmount } from '../../bl/pricing/caseAmount.ts';
import {
  allowsZero,
  canChooseCode,
  offersZero,
  type PriceChoice,
  type PriceRow,
} from '../../bl/pricing/priceLookup.ts';
import { haveOneCurrency } from '../../bl/pricing/pricing.ts';
import { label } from '../../core/labels.ts';
import { itemText } from '../case/itemLine.ts';
import { markField } from '../fields.ts';
import { classLabel, tapRow, valueRow } from '../rows.ts';

interface ShownPrice {
  readonly openCase: OpenCase;
  readonly row: PriceRow;
  readonly isLocked: boolean;
  /** True if the user has tried to send the choices while this unit lacked a discrepancy code. */
  readonly isLacking: boolean;
  /** True if the unit lacks a discrepancy code that its company requires for the chosen price. */
  readonly isCodeDue: boolean;
  readonly onChoose: (choice: PriceChoice) => unknown;
  readonly onCode: () => unknown;
}

function choiceTile({ openCase, row, onChoose }: ShownPrice, choice: PriceChoice, amount: number) {
  const id = row.line.caseUsageItemId;
  const [key, name] = (
    {
      selling: ['lbl_sellingPrice', 'default'],
      updated: ['lbl_updatedPrice', 'update'],
      zero: ['lbl_setToZero', 'zero'],
    } as const
  )[choice];
  const isGreyed = choice === 'zero' && !allowsZero(row);
  return html`<label class=${isGreyed ? 'greyed' : ''}>
    <input id="select_price_${name}_input_${id}" type="radio"
      ${markField({ group: `price_${id}`, isOn: row.choice === choice, onTap: () => onChoose(choice) })} />
    <span class=${key}>${label(key)}</span>
    <strong id="total_select_price_${name}_${id}">${caseAmount(openCase, amount, row.line.currencyCode)}</strong>
  </label>`;
}

function codeRow({ row, isLocked, isLacking, isCodeDue, onCode }: ShownPrice): TemplateResult {
  const id = row.line.caseUsageItemId;
  const isDue = !isLocked && (isLacking || isCodeDue);
  const parts = {
    id: `priceLookupDiscrepancyCode_${id}`,
    name: classLabel('lbl_discrepancy_code'),
    value: isDue
      ? html`<span class=${isLacking ? 'due' : 'open'}>${label('msgErrorDiscrepancyCodeNotSelected')}</span>`
      : row.code.name,
    valueId: `priceLookupDiscrepancyCodeValue_${id}`,
  };
  return !isLocked && canChooseCode(row)
    ? tapRow({ ...parts, kind: 'next', onTap: onCode })
    : valueRow(parts);
}

export function priceRow(shown: ShownPrice): TemplateResult {
  const { openCase, row, isLocked, isLacking } = shown;
  const { line, updatedPrice } = row;
  const { catalog, lotCode, description, companyName, rfid, price } = line;
  const item = {
    catalog: catalog.toUpperCase(),
    lotCode: (lotCode ?? '').toUpperCase(),
    description: description ?? '',
    rfid,
  };
  return html`<ul class="list priceRow ${isLacking ? 'setRedBorders' : ''}">
    ${valueRow({
      name: html`<span class="itemText">
        ${itemText(item)}<span class="quiet">${label('lbl_Company')}: ${companyName ?? ''}</span>
      </span>`,
      value: isLocked ? html`<strong>${caseAmount(openCase, price, line.currencyCode)}</strong>` : nothing,
    })}
    ${
      isLocked
        ? nothing
        : html`<li><div class="priceChoices" role="radiogroup" aria-label=${item.catalog}>
            ${choiceTile(shown, 'selling', price)}
            ${updatedPrice === undefined ? nothing : choiceTile(shown, 'updated', updatedPrice)}
            ${offersZero(openCase) ? choiceTile(shown, 'zero', 0) : nothing}
          </div></li>`
    }
    ${codeRow(shown)}
  </ul>`;
}

export function totals(openCase: OpenCase, rows: readonly PriceRow[]): TemplateResult {
  const { freight } = openCase.record;
  const lines = rows.map(({ line }) => line);
  const net = lines.reduce((sum, { price }) => sum + price, 0);
  const hasSum = haveOneCurrency(openCase, lines);
  const total = (key: string, amount: number) =>
    valueRow({ name: classLabel(key), value: html`<strong>${caseAmount(openCase, amount)}</strong>` });
  return html`<ul id="divPricingFooterLocked" class="list">
    ${hasSum ? total('lbl_netPrice', net) : nothing} ${total('lbl_freight', freight)}
    ${hasSum ? total('lbl_total', net + freight) : nothing}
  </ul>`;
}
