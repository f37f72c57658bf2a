/** The page of one line of the price list. Each unit of the line can have its own price, notes and discrepancy code. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import {
  changedUnits,
  findUnexplained,
  getPriceException,
  isPriceLocked,
  type UnitPrice,
  unitsOf,
  updatePricingUsageItems,
} from '../../bl/pricing/pricing.ts';
import { underOverlay } from '../../core/background.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { beginningOf, decimalTohexdecimal, number_to_currency } from '../../core/text.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { itemOfLine, nameItem } from '../case/itemLine.ts';
import { textField } from '../fields.ts';
import { popup } from '../popup.ts';
import { amountRow, classLabel, tapRow, valueRow } from '../rows.ts';
import { chooseCode } from './discrepancyCodes.ts';

interface PricingItem {
  readonly line: UsageLine | undefined;
  readonly units: readonly UnitPrice[];
  /** The units as they were when the page was opened. */
  readonly storedUnits: readonly UnitPrice[];
  /** The position of a unit that needs a discrepancy code, because its price is not the list price. */
  readonly unexplained: number | undefined;
  /** True during a save. Disables the Save button, because the Enter key still works under the overlay. */
  readonly isSaving: boolean;
}

export async function openPricingItem(openCase: OpenCase, line: UsageLine): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  const units = await unitsOf(openCase, line);
  if (isStillHere()) pricingItemPage.open(openCase, { line, units, storedUnits: units });
}

function changeUnit(place: number, values: Partial<UnitPrice>): void {
  const { units, unexplained } = pricingItemPage.record;
  pricingItemPage.change({
    units: units.map((unit, at) => (at === place ? { ...unit, ...values } : unit)),
    unexplained: unexplained === place ? undefined : unexplained,
  });
}

function applyToAll(): void {
  const { units } = pricingItemPage.record;
  pricingItemPage.change({
    units: units.map(({ id }) => ({ ...(units[0] as UnitPrice), id })),
    unexplained: undefined,
  });
}

async function editNotes(place: number, { notes }: UnitPrice): Promise<void> {
  let entered = notes;
  await popup({
    id: 'pricingItemNotes_open',
    title: label('lbl_notes'),
    record: {},
    okId: 'btnNotesPopupClose',
    okText: 'txt_close',
    view: () =>
      html`<textarea id="txtPricingNotes" rows="10" autocorrect="off" aria-label=${label('lbl_notes')}
        ${textField({ value: entered, onType: (text) => (entered = text) })}></textarea>`,
  });
  changeUnit(place, { notes: entered });
}

async function editCode(openCase: OpenCase, place: number, { code }: UnitPrice): Promise<void> {
  const chosen = await chooseCode({
    id: 'pricingItemDiscrepancyCode_open',
    listId: 'pricingItemDiscrepancyCode',
    closeId: 'btnDiscrepancyCodePopupClose',
    codes: await getPriceException(openCase),
    chosen: code.id,
  });
  if (chosen) changeUnit(place, { code: chosen });
}

const title = (place: number, count: number) =>
  `${label('txt_item')} ${place + 1} ${label('txt_of')} ${count}`;

async function save(openCase: OpenCase, line: UsageLine): Promise<void> {
  const { units, storedUnits } = pricingItemPage.record;
  const place = findUnexplained(line, units);
  if (place >= 0) {
    pricingItemPage.change({ unexplained: place });
    document.querySelector('.unit.setRedBorders')?.scrollIntoView({ behavior: 'smooth' });
    const text = message('msgPricingScreenItemExpansionError');
    throw new NumberedError(8000, `${text}\n\n${title(place, units.length)}`);
  }
  const isStillHere = pageFramework.thisVisit();
  const changed = changedUnits(storedUnits, units);
  if (changed.length > 0) {
    await failingWith([1053, 'msgErrorUpdatingEntry'], () => updatePricingUsageItems(openCase, changed));
  }
  if (isStillHere()) pageFramework.goBack();
}

async function startSave(openCase: OpenCase, line: UsageLine): Promise<void> {
  pricingItemPage.change({ isSaving: true });
  await underOverlay(() => save(openCase, line));
  pricingItemPage.change({ isSaving: false });
}

const fact = (key: string, valueId: string, value: unknown) =>
  valueRow({ name: classLabel(key), valueId, value });

function unitBlock(
  openCase: OpenCase,
  unit: UnitPrice,
  place: number,
  { line, units, unexplained }: PricingItem,
): TemplateResult {
  // The element ids of the first unit have no number at their end.
  const suffix = place || '';
  const isUnexplained = place === unexplained;
  return html`<section class="unit ${isUnexplained ? 'setRedBorders' : ''}">
    ${
      units.length > 1
        ? html`<div class="itemTitle">
            <h2>${title(place, units.length)}</h2>
            ${
              place === 0
                ? html`<button id="applyAll" type="button" class="secondary" @click=${applyToAll}
                    >${label('lbl_apply_to_all')}</button>`
                : nothing
            }
          </div>`
        : nothing
    }
    <ul class="list">
      ${amountRow({
        id: `lblPricingUsageUnitActualPrice${suffix}`,
        name: label('lbl_unit_actual_price'),
        value: unit.sellingPrice,
        most: 999_999.99,
        isLocked: line !== undefined && isPriceLocked(openCase, line),
        onChange: (sellingPrice) => changeUnit(place, { sellingPrice }),
      })}
      ${tapRow({
        id: `btnCaseDetailListPricingDetailNotes${suffix}`,
        name: classLabel('lbl_notes'),
        value: beginningOf(unit.notes),
        valueId: `lblPricingUsageNotes${suffix}`,
        kind: 'next',
        onTap: () => editNotes(place, unit),
      })}
      ${tapRow({
        id: `btnCaseDetailListPricingDetailPriceException${suffix}`,
        name: classLabel('lbl_discrepancy_code'),
        value: isUnexplained
          ? html`<span class="due">${label('msgErrorDiscrepancyCodeNotSelected')}</span>`
          : unit.code.name,
        valueId: `lblPricingUsagePriceException${suffix}`,
        kind: 'next',
        onTap: () => editCode(openCase, place, unit),
      })}
    </ul>
  </section>`;
}

export const pricingItemPage: CasePage<PricingItem> = casePage<PricingItem>({
  id: 'caseDetailList_pricing_detail',
  record: { line: undefined, units: [], storedUnits: [], unexplained: undefined, isSaving: false },
  backId: 'backBtnCaseDetailList_pricing_detail',
  unsaved: ({ line, units, storedUnits }) =>
    line && changedUnits(storedUnits, units).length > 0
      ? `${label('lbl_pricing')}, ${nameItem(line)}`
      : undefined,
  body(openCase, record) {
    const { line, units, isSaving } = record;
    if (!line) return html``;
    const { catalog, lotCode, description, rfid } = itemOfLine(line);
    const sum = units.reduce((total, { sellingPrice = 0 }) => total + sellingPrice, 0);
    return html`
      <div class="content">
        <h2 class="lbl_pricing_item_expanded">${label('lbl_pricing_item_expanded')}</h2>
        <ul class="list">
          ${fact('lbl_catalog', 'lblPricingUsageCatalog', catalog)}
          ${fact('lbl_lot_code', 'lblPricingUsageLotCode', lotCode)}
          ${fact('lbl_description', 'lblPricingUsageDescription', description)}
          ${
            rfid
              ? [
                  fact('lbl_rfid_decimal', 'lblPricingUsageRfId', rfid),
                  fact('lbl_rfid_hex', 'lblPricingUsageRfIdHex', decimalTohexdecimal(rfid)),
                ]
              : nothing
          }
          ${fact('lbl_quantity', 'lblPricingUsageQuantity', line.quantity)}
          ${fact('lbl_unit_list_price', 'lblPricingUsageUnitListPrice', number_to_currency(line.unitListPrice))}
          ${fact('lbl_total', 'lblPricingUsageTotal', html`<strong>${number_to_currency(sum)}</strong>`)}
        </ul>
        ${units.map((unit, place) => unitBlock(openCase, unit, place, record))}
      </div>
      <footer class="bottom">
        <button id="btnPricingDetail" class="primary" type="button" ?disabled=${isSaving}
          @click=${() => startSave(openCase, line)}>${label('save')}</button>
      </footer>
    `;
  },
});
