/**
 * The page of the price lookup. For each used unit, the user chooses between the present price and the price from the
 * hospital's contracts. Sending the choices locks the case. For a locked case, the page only shows the prices.
 */
import './pricing.css';
import dayjs from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { isCaseLocked } from '../../bl/case/lockedFields.ts';
import { markCaseAsNotSaved, markCaseAsSaved, type OpenCase } from '../../bl/case/openCase.ts';
import {
  allowsZero,
  chooseAgain,
  codesFor,
  isChosen,
  isCodeDue,
  lacksCode,
  offersZero,
  type PriceChoice,
  type PriceRow,
  storeChoice,
  storeZeros,
  withChoice,
  withZeros,
} from '../../bl/pricing/priceLookup.ts';
import { selectChanged, sendPrices } from '../../bl/pricing/sendPrices.ts';
import { underOverlay } from '../../core/background.ts';
import { alert, confirm, confirmDestruction, errorAlert, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { inParts } from '../../core/lists.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { pause } from '../../core/pause.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { caseItemPriceUsage } from '../../database/pricing/caseItemPriceUsage.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { closeCase } from '../case/leaveCase.ts';
import { showStoredCase } from '../case/openCaseDetail.ts';
import { inSight } from '../inSight.ts';
import { chooseCode } from './discrepancyCodes.ts';
import { priceRow, totals } from './priceRow.ts';
import { getPriceUpdates } from './priceUpdates.ts';

interface PriceLookup {
  readonly rows: readonly PriceRow[];
  /** True if the case had unsaved changes when the page was opened. */
  readonly wasUnsaved: boolean;
  /** True after the user has requested the prices from the contracts. */
  readonly isLookedUp: boolean;
  /** The id of a unit that needs a discrepancy code before the choices can be sent. */
  readonly lacking: number | undefined;
  /**
   * True while prices are requested or sent. Disables the buttons, because the Enter key still works under the overlay.
   */
  readonly isBusy: boolean;
}

const idOf = ({ line }: PriceRow) => line.caseUsageItemId;

function replaceRow(changed: PriceRow): void {
  const { rows, lacking } = priceLookupPage.record;
  const id = idOf(changed);
  priceLookupPage.change({
    rows: rows.map((row) => (idOf(row) === id ? changed : row)),
    lacking: lacking === id ? undefined : lacking,
  });
}

/** Shows the changed row at once. If the row cannot be stored, shows the former row again. */
async function changeRow(openCase: OpenCase, row: PriceRow, changed: PriceRow): Promise<void> {
  replaceRow(changed);
  try {
    await storeChoice(openCase, changed);
  } catch (error) {
    if (priceLookupPage.record.rows.includes(changed)) replaceRow(row);
    throw error;
  }
}

async function choose(openCase: OpenCase, row: PriceRow, choice: PriceChoice): Promise<void> {
  if (choice === 'zero' && !allowsZero(row)) {
    toastMsg.showMsg(`${label('priceUpdateZeroDisabled')} ${row.line.companyName ?? ''}`);
    priceLookupPage.draw();
    return;
  }
  await changeRow(openCase, row, withChoice(row, choice));
}

async function editCode(openCase: OpenCase, row: PriceRow): Promise<void> {
  const chosen = await chooseCode({
    id: 'priceLookupDiscrepancyList_open',
    listId: 'priceLookupDiscrepancyCode',
    closeId: 'btnPriceLookupDiscrepancyCodePopupClose',
    codes: await codesFor(openCase, row, priceLookupPage.record.isLookedUp),
    chosen: row.code.id,
  });
  if (chosen) await changeRow(openCase, row, { ...row, code: chosen });
}

async function setAllToZero(openCase: OpenCase): Promise<void> {
  const { rows } = priceLookupPage.record;
  priceLookupPage.change({ rows: withZeros(rows) });
  try {
    await storeZeros(openCase, rows);
  } catch (error) {
    priceLookupPage.change({ rows });
    throw error;
  }
}

async function busy(work: () => Promise<unknown>): Promise<void> {
  priceLookupPage.change({ isBusy: true });
  await tryCatch(work);
  priceLookupPage.change({ isBusy: false });
}

/** Requests the prices from the contracts, and repeats the user's earlier choices (`chosen`). */
async function lookUp(openCase: OpenCase, chosen: readonly PriceRow[] = []): Promise<void> {
  priceLookupPage.change({ isLookedUp: true });
  const rows = await getPriceUpdates(openCase, priceLookupPage.record.rows);
  if (!rows) return;
  priceLookupPage.change({ rows: await chooseAgain(openCase, rows, chosen), lacking: undefined });
  markCaseAsNotSaved(openCase, 'updatePrices');
}

/** Shows the prices that another user has changed, because the user must see them before the case is locked. */
async function showAnew(
  openCase: OpenCase,
  rows: readonly PriceRow[],
  chosen: readonly PriceRow[],
): Promise<void> {
  const isLocked = isCaseLocked(openCase);
  const present = isLocked ? rows : await chooseAgain(openCase, rows, chosen);
  priceLookupPage.change({ rows: present, lacking: undefined });
  await alert(message('msgPricesChangedByOthers'));
  if (priceLookupPage.record.isLookedUp && !isLocked) await lookUp(openCase, chosen);
}

const rowsInPart = 10;

/** Scrolls to the row in two steps, because rows are only drawn when their part of the list is visible. */
async function showRow(place: number): Promise<void> {
  const parts = document.querySelectorAll('#ulPricingUsageItemsListUpdate > *');
  parts[Math.floor(place / rowsInPart)]?.scrollIntoView();
  await pause(100);
  document.querySelector('.priceRow.setRedBorders')?.scrollIntoView({ block: 'center' });
}

async function save(openCase: OpenCase): Promise<void> {
  const { rows } = priceLookupPage.record;
  const place = rows.findIndex(lacksCode);
  const lacking = rows[place];
  if (lacking) {
    priceLookupPage.change({ lacking: idOf(lacking) });
    await showRow(place);
    throw new NumberedError(2065, message('msgErrorDiscrepancyCodeNotSelected'));
  }
  const changedIds = new Set((await selectChanged(openCase)).map((line) => line.caseUsageItemId));
  if (changedIds.size === 0) {
    throw new NumberedError(2065, message('msgErrorNothingChanged'));
  }
  if (!(await confirm(2069, message('msgLockCaseAfterSave')))) return;
  const isStillHere = pageFramework.thisVisit();
  const updated = rows.filter(({ choice }) => choice === 'updated').map(idOf);
  const answer = await underOverlay(async () => ({ others: await sendPrices(openCase, new Set(updated)) }));
  if (!answer || !isStillHere()) return;
  if (answer.others) {
    const chosen = rows.filter((row) => changedIds.has(idOf(row)));
    await showAnew(openCase, answer.others, chosen);
    return;
  }
  markCaseAsSaved(openCase);
  closeCase('list');
  await errorAlert(2068, message('msgSuccessUpdatingPrice'));
}

async function back(openCase: OpenCase): Promise<void> {
  const { userId, id, openedFrom, unsavedGroups } = openCase;
  const hasChanged = !isCaseLocked(openCase) && (await selectChanged(openCase)).length > 0;
  if (hasChanged) {
    if (!(await confirmDestruction(2060, message('msgErrorPriceUpdateNotSaved')))) return;
    await caseItemPriceUsage.updateDiscrepancyOnBack(id, userId);
  }
  if (!priceLookupPage.record.wasUnsaved) {
    // Read the case from the database again, because a newer version may have been downloaded.
    await showStoredCase(id, openedFrom);
    return;
  }
  const others = [...unsavedGroups].filter((group) => group !== 'updatePrices');
  markCaseAsSaved(openCase);
  markCaseAsNotSaved(openCase, ...others);
  pageFramework.goToRight('#caseDetailList');
}

function shownRow(openCase: OpenCase, row: PriceRow, isLocked: boolean): TemplateResult {
  const { isLookedUp, lacking } = priceLookupPage.record;
  return priceRow({
    openCase,
    row,
    isLocked,
    isLacking: lacking === idOf(row),
    isCodeDue: isLookedUp && isCodeDue(row),
    onChoose: (choice) => choose(openCase, row, choice),
    onCode: () => editCode(openCase, row),
  });
}

const hasPassed = ({ record }: OpenCase) =>
  dayjs(`${record.surgeryDate} ${record.surgeryTime}`).isBefore(dayjs(), 'second');

export const priceLookupPage: CasePage<PriceLookup> = casePage<PriceLookup>({
  id: 'caseDetailList_PriceUpdate',
  record: {
    rows: [],
    wasUnsaved: false,
    isLookedUp: false,
    lacking: undefined,
    isBusy: false,
  },
  backId: 'backBtnCaseDetailList_PriceUpdate',
  unsaved: ({ rows }) => (rows.some(isChosen) ? label('lbl_PriceLookupandCapEdit') : undefined),
  back,
  body(openCase, { rows, isBusy }) {
    const isLocked = isCaseLocked(openCase);
    const isOffered = !isLocked && openCase.settings.isPriceLookupEnabled;
    return html`
      <div class="content">
        <div class="itemTitle">
          <h2 class="lbl_PriceLookupandCapEdit">${label('lbl_PriceLookupandCapEdit')}</h2>
          ${
            isLocked || !offersZero(openCase)
              ? nothing
              : html`<button id="zeroAll" type="button" class="secondary" ?disabled=${isBusy}
                  @click=${() => tryCatch(() => setAllToZero(openCase))}>${label('lbl_ZeroAll')}</button>`
          }
        </div>
        <div id="ulPricingUsageItemsListUpdate">
          ${inParts(rows, rowsInPart).map(
            (part) =>
              html`<div ${inSight(part.length, () => part.map((row) => shownRow(openCase, row, isLocked)))}></div>`,
          )}
        </div>
        ${
          isOffered && hasPassed(openCase)
            ? html`<p id="priceWarning" class="hint due">${label('lbl_WarningPastSurgeryDate')}</p>`
            : nothing
        }
        ${isLocked ? totals(openCase, rows) : nothing}
      </div>
      ${
        isLocked
          ? nothing
          : html`<footer class="bottom">
              ${
                isOffered
                  ? html`<button id="btnUpdatePriceNow" type="button" class="secondary" ?disabled=${isBusy}
                      @click=${() => busy(() => lookUp(openCase))}>${label('lbl_getPriceUpdates')}</button>`
                  : nothing
              }
              <button id="btnPriceUpdateSave" type="button" class="primary" ?disabled=${isBusy}
                @click=${() => busy(() => save(openCase))}>${label('save')}</button>
            </footer>`
      }
    `;
  },
});
