/** The page that lists the usage of a case and the signatures for it. */
import { html, nothing } from 'lit-html';
import { readSignature } from '../../bl/case/caseSignatures.ts';
import { requiredSigners } from '../../bl/case/caseSummary.ts';
import { isCaseLocked } from '../../bl/case/lockedFields.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { tagFaults, type UnitFaults } from '../../bl/case/rfidCheck.ts';
import { addUsagesById, getEntries, removeByIds } from '../../bl/usage/usage.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { number_to_currency } from '../../core/text.ts';
import type { Signer } from '../../database/case/caseSignatures.ts';
import { itemOf } from '../../database/usage/alikeUnits.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { backToCaseButton, cartButton, cartOfUsage } from '../case/caseLinks.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { heldItem, itemOfLine, itemText } from '../case/itemLine.ts';
import { classLabel, tapRow, valueRow } from '../rows.ts';
import { openLine, removeLine } from './lineEdit.ts';
import { lineList } from './lineList.ts';
import { openSignature } from './signature.ts';

interface Cart {
  readonly lines: readonly UsageLine[];
  /** The id of a unit in the selected line. The buttons "+" and "−" change the quantity of this line. */
  readonly selectedId: number | undefined;
  /**
   * Units that "+" has added as separate lines. Key: the id of the added unit. Value: the id of a unit in the line
   * whose "+" was tapped. The lines are separate if the units differ, for example because "+" does not copy RFID tags.
   */
  readonly beside: ReadonlyMap<number, number>;
  readonly signedBy: Readonly<Partial<Record<Signer, string>>>;
}

const idsOf = ({ id }: UsageLine) => id.split(',').map(Number);
const lineOf = ({ lines }: Cart, unit: number | undefined) =>
  lines.find((line) => unit !== undefined && idsOf(line).includes(unit));
const selectedLine = (record: Cart) => lineOf(record, record.selectedId);

/**
 * Returns the id of the unit that "−" removes. This is the newest unit that "+" has added as a separate line, or else
 * the newest unit of `line`. Returns undefined if only one unit is left.
 */
function lastAdded(record: Cart, line: UsageLine): number | undefined {
  const ids = idsOf(line);
  const isThere = ([id, ofLine]: readonly [number, number]) => ids.includes(ofLine) && lineOf(record, id);
  const [added] = [...record.beside].findLast(isThere) ?? [];
  return added ?? (ids.length > 1 ? ids.at(-1) : undefined);
}

/**
 * Keeps the order of the lines, so that no line moves away from the user's finger. If "+" has added a separate line,
 * this line is placed below the line whose "+" was tapped.
 */
function inPlace(before: readonly UsageLine[], lines: readonly UsageLine[], beside: Cart['beside']) {
  const places = new Map(before.flatMap((line, place) => idsOf(line).map((id) => [id, place])));
  for (const [id, ofLine] of beside) {
    if (!places.has(id)) places.set(id, (places.get(ofLine) ?? -1) + 0.5);
  }
  const placeOf = (line: UsageLine) => Math.max(...idsOf(line).map((id) => places.get(id) ?? -1));
  return lines.toSorted((a, b) => placeOf(a) - placeOf(b));
}

let stepping: Promise<void> = Promise.resolve();

/**
 * Processes taps one after another, because each tap needs the result of the previous tap. Meanwhile, the user may have
 * selected another line or left the page.
 */
function step(openCase: OpenCase, steps: 1 | -1): Promise<void> {
  const { selectedId } = cartPage.record;
  const isStillHere = pageFramework.thisVisit();
  const turn = stepping.then(async () => {
    const { lines } = cartPage.record;
    const line = cartPage.record.openCase === openCase ? lineOf(cartPage.record, selectedId) : undefined;
    if (!line || selectedId === undefined) return;
    const last = steps < 0 ? lastAdded(cartPage.record, line) : undefined;
    if (steps < 0 && last === undefined) return;
    await failingWith([1058, 'msgErrorUsageNotSaved'], () =>
      last === undefined ? addUsagesById(openCase, selectedId) : removeByIds(openCase, last),
    );
    await cartPage.refresh();
    if (!isStillHere()) return;
    const { record } = cartPage;
    const newest = Math.max(...record.lines.flatMap(idsOf));
    const hasJoined = last !== undefined || lineOf(record, selectedId) === lineOf(record, newest);
    const beside = hasJoined ? record.beside : new Map([...record.beside, [newest, selectedId]]);
    cartPage.change({ lines: inPlace(lines, record.lines, beside), beside });
    document.querySelector('#ulUsageList .selected')?.scrollIntoView({ block: 'nearest' });
  });
  stepping = turn.catch(() => undefined);
  return turn;
}

async function remove(openCase: OpenCase, line: UsageLine): Promise<void> {
  if (await removeLine(openCase, line)) await cartPage.refresh();
}

function faultsOf({ refusedTags }: OpenCase, line: UsageLine): UnitFaults {
  const ofTag = refusedTags && line.rfid ? tagFaults(line, refusedTags) : {};
  return line.isInValid ? { ...ofTag, catalog: label('lbl_invalid_catalog') } : ofTag;
}

/**
 * Returns the lines that show their price, because another line has the same item at a different price. Omits lines
 * that the server has not priced yet.
 */
function findPricedApart(lines: readonly UsageLine[]): ReadonlySet<UsageLine> {
  const prices = new Map<string, Set<number>>();
  for (const line of lines) {
    const ofItem = prices.get(itemOf(line)) ?? new Set();
    prices.set(itemOf(line), ofItem.add(Number(line.unitActualPrice)));
  }
  return new Set(
    lines.filter((line) => Number(line.unitListPrice) > 0 && (prices.get(itemOf(line))?.size ?? 0) > 1),
  );
}

function cartLine(openCase: OpenCase, line: UsageLine, isSelected: boolean, showsPrice: boolean) {
  const price = showsPrice ? number_to_currency(line.unitActualPrice) : undefined;
  const item = { ...itemOfLine(line), price };
  const faults = faultsOf(openCase, line);
  if (isCaseLocked(openCase)) {
    return html`<li class="line" role="listitem">
      <span class="itemText">${itemText(item, faults)}</span><output>\u00D7${line.quantity}</output>
    </li>`;
  }
  const isClosed = openCase.original.caseStatusID === CASE_STATUS_CODE.CLOSED;
  return heldItem({
    ...item,
    mark: idsOf(line).some((id) => cartPage.record.beside.has(id)) ? label('lbl_added') : undefined,
    faults,
    quantity: line.quantity,
    isSelected,
    onSelect: () => cartPage.change({ selectedId: isSelected ? undefined : idsOf(line)[0] }),
    stepper: {
      quantity: line.quantity,
      isLeast: lastAdded(cartPage.record, line) === undefined,
      lessId: 'btnUsageQtyMinus',
      moreId: 'btnUsageQtyPlus',
      onStep: (steps) => step(openCase, steps),
    },
    onDelete: () => remove(openCase, line),
    onInfo: () => openLine(openCase, line, isClosed),
  });
}

const signatureRows = {
  account: { id: 'lnkCaseDetailListUsageAccountSignature', name: 'lbl_account' },
  salesRep: { id: 'lnkCaseDetailListUsageSalesRepSignature', name: 'lbl_sales_rep' },
};

function signatureRow(openCase: OpenCase, signer: Signer, name: string | undefined) {
  const { id, name: labelKey } = signatureRows[signer];
  const value = name || html`<span class="open">${label('lbl_no')}</span>`;
  const row = { id, name: classLabel(labelKey), value };
  return isCaseLocked(openCase)
    ? valueRow(row)
    : tapRow({ ...row, kind: 'next', onTap: () => openSignature(openCase, signer) });
}

export const cartPage: CasePage<Cart> = casePage<Cart>({
  id: 'caseDetailList_usage_list',
  record: { lines: [], selectedId: undefined, beside: new Map(), signedBy: {} },
  backId: 'backBtnCaseDetailList_usage_list',
  back(openCase) {
    openCase.refusedTags = undefined;
    pageFramework.goBack();
  },
  action: (_, { lines }) =>
    cartButton({ ...cartOfUsage, units: lines.reduce((sum, { quantity }) => sum + quantity, 0) }),
  body(openCase, record) {
    const { lines, signedBy } = record;
    const selected = selectedLine(record);
    const pricedApart = findPricedApart(lines);
    const isRefused = lines.some((line) => Object.keys(faultsOf(openCase, line)).length > 0);
    return html`
      <div class="content">
        ${isRefused ? html`<p class="hint due">${label('lbl_fix_invalid_catalog')}</p>` : nothing}
        ${lineList('ulUsageList', lines, (line) => cartLine(openCase, line, line === selected, pricedApart.has(line)))}
        ${
          requiredSigners(openCase).length > 0
            ? html`<h2 class="lbl_signatures">${label('lbl_signatures')}</h2>
                <ul id="caseDetailList_usage_list_Signatures" class="list">
                  ${requiredSigners(openCase).map((signer) => signatureRow(openCase, signer, signedBy[signer]))}
                </ul>`
            : nothing
        }
      </div>
      <footer class="bottom">${backToCaseButton()}</footer>
    `;
  },
  async read(openCase) {
    const [lines, account, salesRep] = await Promise.all([
      getEntries(openCase),
      readSignature(openCase, 'account'),
      readSignature(openCase, 'salesRep'),
    ]);
    return { lines, signedBy: { account: account.name, salesRep: salesRep.name } };
  },
  leave: () => cartPage.change({ selectedId: undefined, beside: new Map() }),
});
