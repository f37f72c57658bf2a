/** Where used items are scanned, one after another, and stand in a list below. */
import { html, nothing } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { type EnteredTexts, type ScanOutcome, scanSettings } from '../../bl/scans/scannedItem.ts';
import { app } from '../../bl/settings/app.ts';
import { submitScan } from '../../bl/usage/scanEntry.ts';
import { getEntries, removeByCaseId } from '../../bl/usage/usage.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { backToCaseButton } from '../case/caseLinks.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { itemOfLine, itemText } from '../case/itemLine.ts';
import { icons } from '../icons.ts';
import { emptyRow } from '../rows.ts';
import { nothingScanned, type ScanRecord, scanFields } from '../scans/scanFields.ts';
import { stepper } from '../stepper.ts';
import { usageCart } from './itemPickers.ts';
import { openLine } from './lineEdit.ts';

interface ScanPage {
  readonly scan: ScanRecord;
  /** Of the next entry. */
  readonly quantity: number;
  readonly lines: readonly UsageLine[];
}

let entries = 0;

async function submit(openCase: OpenCase, texts: EnteredTexts): Promise<ScanOutcome> {
  const { quantity } = scanPage.record;
  const entry = ++entries;
  scanPage.change({ quantity: 1 });
  const outcome = await submitScan(openCase, { ...texts, quantity });
  // Another case may be open by now.
  if (scanPage.record.openCase !== openCase) return outcome;
  if (outcome.result === 'written') await scanPage.refresh();
  else if (entry === entries) scanPage.change({ quantity });
  return outcome;
}

const fields = scanFields<OpenCase>({
  fieldIds: { catalog: 'txtUsageCatalog', lot: 'txtUsageLotCode', rfid: 'txtRFIDNUmber' },
  page: () => scanPage,
  subject: () => scanPage.record.openCase,
  settings: () => scanSettings(scanPage.record.openCase?.settings ?? app.customerSettings),
  submit,
});

function changeQuantity(steps: number): void {
  const { scan, quantity } = scanPage.record;
  // A tag is one unit.
  scanPage.change({ quantity: scan.texts.rfid ? 1 : Math.max(1, quantity + steps) });
}

async function removeAll(openCase: OpenCase): Promise<void> {
  if (!(await confirmDestruction(2006, message('msgClearAllItems')))) return;
  await failingWith([1059, 'msgErrorClearAllUsage'], () => removeByCaseId(openCase));
  scanPage.change({ scan: nothingScanned });
  await scanPage.refresh();
}

const enteredLine = (openCase: OpenCase, line: UsageLine) => html`<li>
  <button class="line" type="button" @click=${() => tryCatch(() => openLine(openCase, line, false))}>
    <span class="itemText">${itemText(itemOfLine(line))}</span><output>\u00D7${line.quantity}</output>
  </button>
</li>`;

export const scanPage: CasePage<ScanPage> = casePage<ScanPage>({
  id: 'caseDetailList_usage_addItems',
  record: { scan: nothingScanned, quantity: 1, lines: [] },
  backId: 'backBtnCaseDetailList_usage_addItems',
  action: (_, { lines }) => usageCart.cart(lines.reduce((sum, { quantity }) => sum + quantity, 0)),
  body(openCase, { quantity, lines }) {
    return html`
      <div class="content scanning">
        <h2 class="a_add_items">${label('a_add_items')}</h2>
        <div class="scan">
          ${fields.field('catalog', 'lbl_catalog_number')}
          <div class="pair">
            <span>${fields.field('lot', 'lbl_lot_code')}</span>
            <span>${fields.field('rfid', 'txt_rfid')}</span>
          </div>
        </div>
        ${fields.answers()}
        <div class="quantity">
          <span>${label('lbl_qty')}</span>
          ${stepper({
            id: 'spanUsageAddQty',
            quantity,
            lessId: 'btnUsageAddQtyMinus',
            moreId: 'btnUsageAddQtyPlus',
            onStep: changeQuantity,
          })}
        </div>
        <div class="headed">
          <h2 class="a_entered_items">${label('a_entered_items')}</h2>
          ${
            lines.length > 0
              ? html`<button id="lnkUsageDeleteAllEntries" class="icon" type="button"
                  aria-label=${message('msgClearAllItems')} @click=${() => tryCatch(() => removeAll(openCase))}
                  >${icons.trash}</button>`
              : nothing
          }
        </div>
        <ul id="ulUsageCatalogs" class="list">
          ${lines.map((line) => enteredLine(openCase, line))}
          ${emptyRow(lines, 'lbl_no_entered_items')}
        </ul>
      </div>
      <footer class="bottom">
        ${backToCaseButton()}
        <button id="btnUsageSubmit" class="primary" type="button" @click=${() => tryCatch(fields.submit)}
          >${label('btnUsageSubmit')}</button>
      </footer>
    `;
  },
  read: async (openCase) => ({ lines: await getEntries(openCase) }),
  shown: () => fields.focus(),
  leave() {
    scanPage.change({ quantity: 1 });
    fields.leave();
  },
  isEntering: ({ scan }) => Object.values(scan.texts).some((text) => text !== ''),
});
