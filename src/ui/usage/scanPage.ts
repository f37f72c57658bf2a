/**
 * The page on which used items are scanned one after another. A list below shows the recorded items.
 *
 * `ui/scans/scanFields.ts` receives the scanned texts, and `ui/scans/scanPairs.ts` finds the lot of each catalog
 * number. Then `bl/usage/scanEntry.ts` processes the entries one by one: `external/barcodes.ts` parses the texts,
 * `bl/scans/scannedItem.ts` identifies the item, and `bl/usage/addUnits.ts` creates the units. The camera and the sheet
 * scanner enter the same texts as a hand scanner.
 */
import { html, nothing } from 'lit-html';
import { nameCase } from '../../bl/case/nameCase.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { onScreen } from '../../bl/onScreen.ts';
import {
  type EnteredTexts,
  type ScanOutcome,
  scanSettings,
  unknownItem,
} from '../../bl/scans/scannedItem.ts';
import { scannerOptions } from '../../bl/scans/scannerOptions.ts';
import { app } from '../../bl/settings/app.ts';
import { type ScanEntry, submitScan } from '../../bl/usage/scanEntry.ts';
import { getEntries, removeByCaseId } from '../../bl/usage/usage.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { playBeside } from '../../platform/sounds.ts';
import { backToCaseButton } from '../case/caseLinks.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { itemOfLine, itemText } from '../case/itemLine.ts';
import { icons } from '../icons.ts';
import { scanTagsWithCamera, scanWithCamera } from '../scans/cameraScan.ts';
import { scanFields } from '../scans/scanFields.ts';
import { nothingScanned, type ScanRecord, unsavedScans } from '../scans/scanRecord.ts';
import { stepper } from '../stepper.ts';
import { usageCart } from './itemPickers.ts';
import { openLine } from './lineEdit.ts';
import { lineList } from './lineList.ts';
import { scanStickers } from './sheetScan.ts';

interface ScanPage {
  readonly scan: ScanRecord;
  /** The quantity for the next entry. */
  readonly quantity: number;
  /** True if the camera was last opened to scan RFID tags. */
  readonly scansTags: boolean;
  readonly lines: readonly UsageLine[];
}

/**
 * Resets the quantity to 1 after each entry, even if the entry was refused, because a quantity applies to one box only.
 */
const oneUnit = () => scanPage.change({ quantity: 1 });

async function store(openCase: OpenCase, entry: ScanEntry): Promise<ScanOutcome> {
  const outcome = await submitScan(openCase, entry);
  if (outcome.result === 'written') await onScreen.scansStored.raise();
  return outcome;
}

async function submit(openCase: OpenCase, texts: EnteredTexts): Promise<ScanOutcome> {
  const { quantity } = scanPage.record;
  oneUnit();
  const outcome = await store(openCase, { ...texts, quantity });
  // The user may have opened another case in the meantime.
  if (outcome.result !== 'written' || scanPage.record.openCase !== openCase) return outcome;
  // An RFID tag that is in no kit and no stock has no catalog number. Two such tags can be different items.
  if (!outcome.item.catalog) return outcome;
  const alike = scanPage.record.lines.filter((line) => itemOf(line) === itemOf(outcome.item));
  return { ...outcome, total: alike.reduce((sum, line) => sum + line.quantity, 0) };
}

const fieldIds = { catalog: 'txtUsageCatalog', lot: 'txtUsageLotCode', rfid: 'txtRFIDNUmber' };

const fields = scanFields<OpenCase>({
  fieldIds,
  page: () => scanPage,
  subject: () => scanPage.record.openCase,
  nameOf: ({ id }) => nameCase(id),
  settings: () => scanSettings(scanPage.record.openCase?.settings ?? app.customerSettings),
  onMissed: oneUnit,
  submit,
});

const focusNext = (options?: FocusOptions) =>
  fields.focus(scanPage.record.scansTags ? 'rfid' : undefined, options);

/** True if the field for RFID tags had the focus when the user tapped the camera button. The camera then scans tags. */
let isInTagField = false;
const noteField = () => {
  isInTagField = document.activeElement?.id === fieldIds.rfid;
};

async function openCamera(openCase: OpenCase): Promise<void> {
  const scansTags = isInTagField;
  isInTagField = false;
  scanPage.change({ scansTags });
  toastMsg.showMsg(label(scansTags ? 'msgScanningRFID' : 'msgScanningCatalogLotCode'));
  const scans = {
    settings: scanSettings(openCase.settings),
    unknownItem,
    submit: (texts: EnteredTexts) => fields.ofCamera(openCase, submit(openCase, texts)),
  };
  try {
    await (scansTags ? scanTagsWithCamera(scans) : scanWithCamera(scans));
  } finally {
    focusNext();
  }
}

async function openSheetScanner(openCase: OpenCase): Promise<void> {
  const entered = await scanStickers(openCase, scanPage.record.quantity);
  // The user may have opened another case in the meantime.
  if (!entered || scanPage.record.openCase !== openCase) return;
  oneUnit();
  await scanPage.refresh();
  for (const refusal of entered.refusals) fields.answer(refusal, 'refusal');
  if (entered.refusals.length > 0) playBeside('audio/beep-invalid.mp3');
  if (entered.count > 0) fields.answer(`${label('a_entered_items')}: ${entered.count}`, 'entered');
}

function changeQuantity(steps: number): void {
  const { scan, quantity } = scanPage.record;
  // A tag belongs to one unit, so the quantity stays 1.
  scanPage.change({ quantity: scan.texts.rfid ? 1 : Math.max(1, quantity + steps) });
}

async function removeAll(openCase: OpenCase): Promise<void> {
  if (!(await confirmDestruction(2006, message('msgClearAllItems')))) return;
  await failingWith([1059, 'msgErrorClearAllUsage'], () => removeByCaseId(openCase));
  scanPage.change({ scan: { ...scanPage.record.scan, answers: [] } });
  await scanPage.refresh();
}

const enteredLine = (openCase: OpenCase, line: UsageLine) => html`<li role="listitem">
  <button class="line" type="button" @click=${() => tryCatch(() => openLine(openCase, line, false))}>
    <span class="itemText">${itemText(itemOfLine(line))}</span><output>\u00D7${line.quantity}</output>
  </button>
</li>`;

export const scanPage: CasePage<ScanPage> = casePage<ScanPage>({
  id: 'caseDetailList_usage_addItems',
  record: { scan: nothingScanned, quantity: 1, scansTags: false, lines: [] },
  backId: 'backBtnCaseDetailList_usage_addItems',
  action: (_, { lines }) => usageCart.cart(lines.reduce((sum, { quantity }) => sum + quantity, 0)),
  body(openCase, { quantity, lines }) {
    return html`
      <div class="content scanning">
        <div class="headed">
          <h2 class="a_add_items">${label('a_add_items')}</h2>
          <span class="scanners">
            ${
              openCase.settings.multiBarcodeScanEnabled && scannerOptions.takesSheets
                ? html`<button id="usage_newEntry_Document_Scan" class="scanner" type="button"
                    @click=${() => tryCatch(() => openSheetScanner(openCase))}
                    >${icons.stickers}${label('lbl_sticker_sheet')}</button>`
                : nothing
            }
            <button id="usage_newEntry_Camera_Cat" class="scanner" type="button"
              @pointerdown=${noteField} @click=${() => tryCatch(() => openCamera(openCase))}
              >${icons.camera}${label('lbl_camera')}</button>
          </span>
        </div>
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
                  aria-label=${label('lbl_delete_all_items')} @click=${() => tryCatch(() => removeAll(openCase))}
                  >${icons.trash}</button>`
              : nothing
          }
        </div>
        ${lineList('ulUsageCatalogs', lines, (line) => enteredLine(openCase, line))}
      </div>
      <footer class="bottom">
        ${backToCaseButton()}
        <button id="btnUsageSubmit" class="primary" type="button" @click=${() => tryCatch(fields.submit)}
          >${label('btnUsageSubmit')}</button>
      </footer>
    `;
  },
  async read(openCase) {
    const lines = await getEntries(openCase);
    await fields.forgetUnless((item) => lines.some((line) => itemOf(line) === itemOf(item)));
    return { lines };
  },
  // Do not scroll up to the focused field, because the user may return from a line further down the list.
  shown: () => focusNext({ preventScroll: true }),
  leave() {
    const { quantity } = scanPage.record;
    void fields.leave((openCase, texts) => store(openCase, { ...texts, quantity }));
    oneUnit();
  },
  unsaved: ({ scan }) => unsavedScans(scan),
  notice: (text, onRead) => fields.answer(text, 'news', onRead),
});
