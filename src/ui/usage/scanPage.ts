/**
 * Where used items are scanned, one after another. The text goes with its Enter, so that the next scan can follow at
 * once; one line says what became of it. What was refused is heard, and stays in sight until it is tapped.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { OpenCase } from '../../bl/case/openCase.ts';
import {
  findWaitingItem,
  isItem,
  isWholeItem,
  type ScanEntry,
  type ScanOutcome,
  submitScan,
} from '../../bl/usage/scanEntry.ts';
import { getEntries, removeByCaseId } from '../../bl/usage/usage.ts';
import { confirmDestruction, showError, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { playAudioWithValidation, playBeside } from '../../platform/sounds.ts';
import { backToCaseButton } from '../case/caseLinks.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { itemOfLine, itemText } from '../case/itemLine.ts';
import { icons } from '../icons.ts';
import { emptyRow } from '../rows.ts';
import { stepper } from '../stepper.ts';
import { usageCart } from './itemPickers.ts';
import { openLine } from './lineEdit.ts';

interface Answer {
  readonly text: string;
  readonly isRefusal: boolean;
}

interface ScanPage {
  readonly entry: ScanEntry;
  /** A GTIN whose lot is still to come. The catalog field shows the number for which it stands. */
  readonly waiting: { readonly scan: string; readonly catalog: string } | undefined;
  /** What stands in the fields again after it was refused. */
  readonly givenBack: ScanEntry | undefined;
  readonly answers: readonly Answer[];
  readonly lines: readonly UsageLine[];
}

const nothingEntered: ScanEntry = { catalog: '', lot: '', rfid: '', quantity: 1 };
const invalidSound = 'audio/beep-invalid.mp3';

const fieldIds = { catalog: 'txtUsageCatalog', lot: 'txtUsageLotCode', rfid: 'txtRFIDNUmber' } as const;
type Field = keyof typeof fieldIds;
const focus = (field: Field) => document.getElementById(fieldIds[field])?.focus();

const isEmpty = ({ catalog, lot, rfid }: ScanEntry) => `${catalog}${lot}${rfid}` === '';

/** Only the last success is worth a line. */
function answer(text: string, isRefusal: boolean): void {
  const refusals = scanPage.record.answers.filter((one) => one.isRefusal);
  scanPage.change({ answers: [{ text, isRefusal }, ...refusals] });
}

/** The user can mend what was refused, unless the next scan has begun. */
async function giveBack(openCase: OpenCase, left: ScanEntry | undefined): Promise<void> {
  if (!left || !isEmpty(scanPage.record.entry)) return;
  scanPage.change({ entry: left, givenBack: left });
  if (left.catalog && !left.lot) await waitForLot(openCase, left.catalog);
}

async function tell(openCase: OpenCase, entry: ScanEntry, outcome: ScanOutcome): Promise<void> {
  if (outcome.result === 'written') {
    const { catalog, lotCode } = outcome.item;
    const lot = lotCode && `, ${label('lbl_lot_code')} ${lotCode.toUpperCase()}`;
    const times = entry.quantity > 1 && !entry.rfid ? ` \u00D7${entry.quantity}` : '';
    answer(`${catalog.toUpperCase() || entry.rfid}${lot}${times}`, false);
    await scanPage.refresh();
    return;
  }
  if (outcome.result === 'invalid') {
    const { catalog, lotCode } = outcome.item;
    playAudioWithValidation(invalidSound, catalog, lotCode);
    answer(message('msgInvalidCatalogLotCodeList', catalog, lotCode), true);
    await giveBack(openCase, outcome.left);
    return;
  }
  playBeside(invalidSound);
  await giveBack(openCase, outcome.left);
  for (const error of outcome.errors) await showError(error);
}

async function submit(openCase: OpenCase, next: Field = 'catalog'): Promise<void> {
  const { entry: shown, waiting } = scanPage.record;
  const entry = waiting?.catalog === shown.catalog ? { ...shown, catalog: waiting.scan } : shown;
  scanPage.change({ entry: nothingEntered, waiting: undefined, givenBack: undefined });
  focus(next);
  const outcome = await submitScan(openCase, entry);
  // Another case may be open by now.
  if (scanPage.record.openCase === openCase) await tell(openCase, entry, outcome);
}

/** The lot of the item is still to come. A GTIN that the device does not know need not wait for it. */
async function waitForLot(openCase: OpenCase, scan: string): Promise<void> {
  focus('lot');
  const isStillThere = () => scanPage.record.entry.catalog === scan;
  try {
    const catalog = await findWaitingItem(openCase, scan);
    if (!catalog || !isStillThere()) return;
    scanPage.change({ entry: { ...scanPage.record.entry, catalog }, waiting: { scan, catalog } });
  } catch (error) {
    if (!isStillThere()) return;
    scanPage.change({ entry: nothingEntered });
    focus('catalog');
    throw error;
  }
}

/** The scanner writes the next item behind what was given back, whose place it takes. */
function dropGivenBack(openCase: OpenCase, field: Field): void {
  const { entry, givenBack } = scanPage.record;
  const before = givenBack?.[field];
  if (!before || !entry[field].startsWith(before)) return;
  const text = entry[field].slice(before.length);
  if (!isItem(openCase, text)) return;
  scanPage.change({ entry: { ...nothingEntered, [field]: text }, waiting: undefined, givenBack: undefined });
}

async function onEnter(openCase: OpenCase, field: Field): Promise<void> {
  dropGivenBack(openCase, field);
  const { entry } = scanPage.record;
  const text = entry[field];
  if (field === 'rfid') {
    // Without its end the next tag would run on into this one.
    if (text) await submit(openCase, 'rfid');
    return;
  }
  // The focus was in the wrong field.
  const isFirst = field === 'catalog' || (entry.catalog === '' && isItem(openCase, text));
  if (!isFirst) {
    if (text.length > 1) await submit(openCase);
    return;
  }
  if (text.length <= 3) return;
  scanPage.change({ entry: { ...entry, catalog: text, lot: field === 'lot' ? '' : entry.lot } });
  await (isWholeItem(openCase, text) ? submit(openCase) : waitForLot(openCase, text));
}

function changeQuantity(steps: number): void {
  const { entry } = scanPage.record;
  // A tag is one unit.
  const quantity = entry.rfid ? 1 : Math.max(1, entry.quantity + steps);
  scanPage.change({ entry: { ...entry, quantity } });
}

async function removeAll(openCase: OpenCase): Promise<void> {
  if (!(await confirmDestruction(2006, message('msgClearAllItems')))) return;
  await failingWith([1059, 'msgErrorClearAllUsage'], () => removeByCaseId(openCase));
  scanPage.change({ entry: nothingEntered, answers: [] });
  await scanPage.refresh();
}

function scanField(openCase: OpenCase, field: Field, labelKey: string, { entry }: ScanPage): TemplateResult {
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter') void tryCatch(() => onEnter(openCase, field));
  };
  const onInput = ({ target }: Event) => {
    // The field shows it already, and nothing else depends on it.
    const text = (target as HTMLInputElement).value;
    Object.assign(scanPage.record, { entry: { ...scanPage.record.entry, [field]: text } });
  };
  return html`<label for=${fieldIds[field]}>${label(labelKey)}</label>
    <input id=${fieldIds[field]} type="text" autocapitalize="off" autocorrect="off" autocomplete="off"
      spellcheck="false" enterkeyhint="next" ?data-takes-scans=${field === (entry.catalog ? 'lot' : 'catalog')}
      .value=${live(entry[field])} @keydown=${onKey} @input=${onInput} />`;
}

const answerLine = ({ text, isRefusal }: Answer) =>
  isRefusal
    ? html`<button class="answer refusal" type="button" @click=${() =>
        scanPage.change({
          answers: scanPage.record.answers.filter((one) => one.text !== text),
        })}>${text}</button>`
    : html`<div class="answer">${text}</div>`;

const enteredLine = (openCase: OpenCase, line: UsageLine) => html`<li>
  <button class="line" type="button" @click=${() => tryCatch(() => openLine(openCase, line, false))}>
    <span class="itemText">${itemText(itemOfLine(line))}</span><output>\u00D7${line.quantity}</output>
  </button>
</li>`;

export const scanPage: CasePage<ScanPage> = casePage<ScanPage>({
  id: 'caseDetailList_usage_addItems',
  record: { entry: nothingEntered, waiting: undefined, givenBack: undefined, answers: [], lines: [] },
  backId: 'backBtnCaseDetailList_usage_addItems',
  action: (_, { lines }) => usageCart.cart(lines.reduce((sum, { quantity }) => sum + quantity, 0)),
  body(openCase, record) {
    const { entry, answers, lines } = record;
    return html`
      <div class="content">
        <h2 class="a_add_items">${label('a_add_items')}</h2>
        <div class="scan">
          ${scanField(openCase, 'catalog', 'lbl_catalog_number', record)}
          <div class="pair">
            <span>${scanField(openCase, 'lot', 'lbl_lot_code', record)}</span>
            <span>${scanField(openCase, 'rfid', 'txt_rfid', record)}</span>
          </div>
        </div>
        <div class="answers" role="status">${answers.map(answerLine)}</div>
        <div class="quantity">
          <span>${label('lbl_qty')}</span>
          ${stepper({
            id: 'spanUsageAddQty',
            quantity: entry.quantity,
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
        <button id="btnUsageSubmit" class="primary" type="button" @click=${() => tryCatch(() => submit(openCase))}
          >${label('btnUsageSubmit')}</button>
      </footer>
    `;
  },
  read: async (openCase) => ({ lines: await getEntries(openCase) }),
  shown: () => focus('catalog'),
  leave: () => scanPage.change({ entry: nothingEntered, waiting: undefined, givenBack: undefined }),
});
