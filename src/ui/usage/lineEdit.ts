/** The page that shows one line of a case's usage, and on which the user changes its quantity, addresses and notes. */
import { html, nothing } from 'lit-html';
import { isCaseLocked } from '../../bl/case/lockedFields.ts';
import type { Named, OpenCase } from '../../bl/case/openCase.ts';
import { changeLine, removeByIds } from '../../bl/usage/usage.ts';
import { type ReplenMethod, usageChoices } from '../../bl/usage/usageChoices.ts';
import { underOverlay } from '../../core/background.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { beginningOf, decimalTohexdecimal } from '../../core/text.ts';
import { replenShippingMethods } from '../../database/lists/replenShippingMethods.ts';
import { notesOf } from '../../database/usage/unitChanges.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { type CasePage, casePage } from '../case/casePage.ts';
import { itemOfLine, nameItem } from '../case/itemLine.ts';
import { textField } from '../fields.ts';
import { classLabel, fieldRow, tapRow, valueRow } from '../rows.ts';
import {
  choiceLink,
  lineInventoryLocationPage,
  lineShipToLocationPage,
  methodLink,
  replShipMethodsPage,
} from './choicePages.ts';

interface LineEntries {
  readonly quantity: number;
  readonly replenishTo: Named;
  readonly shipTo: Named;
  readonly method: ReplenMethod | undefined;
  readonly notes: string;
}

interface LineEditPage extends LineEntries {
  readonly line: UsageLine | undefined;
  readonly isLocked: boolean;
  /** The values of the line when the page was opened. */
  readonly stored: LineEntries | undefined;
}

/** `isLocked`: true if the quantity and the notes cannot be changed. */
export async function openLine(openCase: OpenCase, line: UsageLine, isLocked: boolean): Promise<void> {
  const { replShipMethod } = line;
  // The line keeps its method, even if the method is no longer offered.
  const method = replShipMethod
    ? await replenShippingMethods.selectById(openCase.userId, replShipMethod)
    : undefined;
  const stored: LineEntries = {
    quantity: line.quantity,
    replenishTo: { id: line.inventoryLoc ?? 0, name: line.inventoryLocation ?? '' },
    shipTo: { id: line.shipTo ?? 0, name: line.shipToLocation ?? '' },
    method,
    notes: notesOf(line),
  };
  lineEditPage.open(openCase, { line, isLocked, stored, ...stored });
}

const save = (openCase: OpenCase, line: UsageLine) =>
  underOverlay(async () => {
    const { quantity, replenishTo, shipTo, method, notes } = lineEditPage.record;
    const replShipMethod = method?.id ?? line.replShipMethod ?? 0;
    await failingWith([1058, 'msgErrorUsageNotSaved'], () =>
      changeLine(openCase, line, {
        quantity,
        inventoryLoc: replenishTo.id,
        shipTo: shipTo.id,
        replShipMethod,
        notes,
      }),
    );
    // If the user has chosen another method, use it for the next units too.
    if (replShipMethod !== (line.replShipMethod ?? 0)) usageChoices(openCase).method = method;
    pageFramework.goBack();
  });

/** Returns false if the user does not agree. */
export async function removeLine(openCase: OpenCase, { id }: UsageLine): Promise<boolean> {
  const isMeant = await confirmDestruction(2005, message('msgRemoveUsageEntry'));
  if (isMeant) await failingWith([1034, 'msgErrorUsageRemove'], () => removeByIds(openCase, id));
  return isMeant;
}

async function remove(openCase: OpenCase, line: UsageLine): Promise<void> {
  if (await removeLine(openCase, line)) pageFramework.goBack();
}

const fact = (key: string, value: unknown) => valueRow({ name: classLabel(key), value });

export const lineEditPage: CasePage<LineEditPage> = casePage<LineEditPage>({
  id: 'caseDetailList_usage_addItems_catalog',
  record: {
    line: undefined,
    isLocked: false,
    stored: undefined,
    quantity: 1,
    replenishTo: { id: 0, name: '' },
    shipTo: { id: 0, name: '' },
    method: undefined,
    notes: '',
  },
  backId: 'btnBackAddItem',
  unsaved({ line, stored, ...entries }) {
    const names = ['quantity', 'replenishTo', 'shipTo', 'method', 'notes'] as const;
    const isChanged = names.some((name) => stored && entries[name] !== stored[name]);
    return line && isChanged ? `${label('lbl_usage')}, ${nameItem(line)}` : undefined;
  },
  body(openCase, { line, isLocked, quantity, replenishTo, shipTo, method, notes }) {
    if (!line) return html``;
    const { catalog, lotCode, description, rfid } = itemOfLine(line);
    return html`
      <div class="content">
        <ul class="list">
          ${fact('lbl_catalog', catalog)} ${fact('lbl_lot_code', lotCode)} ${fact('lbl_description', description)}
          ${rfid ? [fact('lbl_rfid_decimal', rfid), fact('lbl_rfid_hex', decimalTohexdecimal(rfid))] : nothing}
        </ul>
        <ul class="list">
          ${fieldRow({
            id: 'lblUsageQuantity',
            name: label('lbl_quantity'),
            value: String(quantity),
            maxLength: 4,
            isRequired: true,
            isNumber: true,
            // A tag belongs to one unit, so the quantity stays 1.
            isLocked: isLocked || line.rfid !== '',
            onChange: (text) => lineEditPage.change({ quantity: Number(text) }),
          })}
          ${choiceLink(openCase, {
            id: 'lnkUsageInventoryLoc',
            name: 'lbl_invent_loc',
            valueId: 'lblUsageInventoryLoc',
            list: lineInventoryLocationPage,
            chosen: replenishTo,
            onChoose: (place) => lineEditPage.change({ replenishTo: place }),
          })}
          ${choiceLink(openCase, {
            id: 'lnkUsageShipTo',
            name: 'lbl_shipTo',
            valueId: 'lblUsageShipTo',
            list: lineShipToLocationPage,
            chosen: shipTo,
            onChoose: (place) => lineEditPage.change({ shipTo: place }),
          })}
          ${methodLink(openCase, {
            id: 'caseDetailListUsageListReplShipMethod',
            valueId: 'lblUsageReplShipMethod',
            list: replShipMethodsPage,
            chosen: method,
            onChoose: (chosen) => lineEditPage.change({ method: chosen }),
          })}
          ${tapRow({
            id: 'lnkUsageNotes',
            name: classLabel('lbl_notes'),
            value: beginningOf(notes),
            valueId: 'lblUsageNotes',
            kind: 'next',
            onTap: () => pageFramework.goToLeft('#caseDetailList_usage_addItems_catalog_notes'),
          })}
        </ul>
        ${
          isCaseLocked(openCase)
            ? nothing
            : html`<ul class="list">
                ${tapRow({
                  id: 'lnkUsageDeleteSingleEntry',
                  name: label('lbl_delete'),
                  kind: 'danger',
                  onTap: () => remove(openCase, line),
                })}
              </ul>`
        }
      </div>
      <footer class="bottom">
        <button id="btnSaveUsageCatalog" class="primary" type="button" @click=${() => save(openCase, line)}
          >${label('save')}</button>
      </footer>
    `;
  },
});

export const lineNotesPage = casePage({
  id: 'caseDetailList_usage_addItems_catalog_notes',
  record: {},
  backId: 'btnBackUsageNotes',
  body: () => html`<div class="content">
    <h2 class="lbl_notes">${label('lbl_notes')}</h2>
    <textarea id="txtUsageNotes" class="notes" rows="8" autocorrect="off" aria-label=${label('lbl_notes')}
      ?disabled=${lineEditPage.record.isLocked}
      ${textField({
        value: lineEditPage.record.notes,
        onType: (notes) => lineEditPage.change({ notes }),
      })}></textarea>
  </div>`,
});
