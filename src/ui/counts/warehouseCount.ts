/** The pages on which the stock of a warehouse is counted. */
import { html, nothing } from 'lit-html';
import type { CountedPlace } from '../../bl/counts/commits.ts';
import {
  getBatchId,
  getEntries,
  getQuantity,
  getUnit,
  getWarehouseItems,
  getWarehouses,
  readNotes,
  removeById,
  removeByWarehouse,
  saveNewEntry,
  saveNotes,
  syncToServer,
} from '../../bl/counts/warehouseCount.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { WarehouseUnit } from '../../database/counts/inventoryCountWarehouse.ts';
import { textField } from '../fields.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, tapRow, valueRow } from '../rows.ts';
import { askAboutClosedBatch } from './closedBatch.ts';
import { committedText } from './countedUnit.ts';
import { countPage, nowhere } from './countPage.ts';
import { deleteEntryRow } from './deleteEntry.ts';
import { placeList } from './placeList.ts';

type Warehouse = Awaited<ReturnType<typeof getWarehouses>>[number];

/** Adds the branch to the name if another branch has a warehouse of the same name. */
function fullName({ id, name, branchName }: Warehouse, all: readonly Warehouse[]): string {
  const hasNamesake = all.some((other) => other.name === name && other.id !== id);
  return hasNamesake && branchName ? `${name}, ${branchName}` : (name ?? '');
}

export const warehouseListPage = placeList(
  'inventoryCountWarehouse',
  'backBtnInventoryCountWarehouse',
  async () => {
    const warehouses = await getWarehouses();
    return warehouses.map((warehouse) => ({
      id: warehouse.id,
      name: warehouse.name ?? '',
      branchName: warehouse.branchName,
      onTap: () =>
        warehouseCountPage.open({
          kind: 'warehouse',
          id: warehouse.id,
          name: fullName(warehouse, warehouses),
        }),
    }));
  },
);

async function batchText(warehouseID: number): Promise<string> {
  const batchId = await getBatchId(warehouseID);
  return batchId ? `${label('lbl_batch')} ${batchId}` : label('lbl_inventoryNewBatch');
}

export const warehouseCountPage = countPage<WarehouseUnit>({
  name: 'InventoryCountWarehouse',
  wrapperId: 'inventoryCountWarehouse_newEntryScrollWrapper',
  deleteAllId: 'lnkDeleteAllWarehouseEntries',
  save: saveNewEntry,
  getQuantity,
  getEntries,
  getTotals: getWarehouseItems,
  getBatch: batchText,
  removeAll: removeByWarehouse,
  commit(warehouse, onAccepted) {
    const isStillHere = pageFramework.thisVisit();
    const ask = (createdDate: string) =>
      askAboutClosedBatch(createdDate, isStillHere() ? undefined : warehouse.name);
    return syncToServer(warehouse, ask, onAccepted);
  },
  openEntry(warehouse, unit) {
    entryPage.change({ warehouse, unit });
    pageFramework.goToLeft(`#${entryPage.id}`);
  },
  links: (warehouse) => html`<ul class="list">
    ${tapRow({
      id: 'lnkInventoryCountNotes',
      name: classLabel('lbl_notes'),
      kind: 'next',
      onTap() {
        notesPage.change({ warehouse, notes: '', isLocked: true });
        pageFramework.goToLeft(`#${notesPage.id}`);
      },
    })}
  </ul>`,
});

interface EntryPage {
  readonly warehouse: CountedPlace;
  readonly unit: WarehouseUnit | undefined;
}

export const entryPage: Page<EntryPage> = page<EntryPage>({
  id: 'inventoryCountWarehouse_newEntry_catalog',
  record: { warehouse: nowhere, unit: undefined },
  view({ warehouse, unit }) {
    if (!unit) return html``;
    const fact = (name: string, valueId: string, value: unknown) =>
      valueRow({ name: classLabel(name), valueId, value });
    return html`
      ${pageHeader({
        title: warehouse.name,
        back: { id: 'backBtnInventoryCountWarehouse_newEntry_catalog', onTap: pageFramework.goBack },
      })}
      <div class="content">
        <ul class="list">
          ${fact('lbl_catalog', 'lblInventoryCountWarehouseCatalog', unit.catalog)}
          ${fact('lbl_lot_code', 'lblInventoryCountWarehouseLotCode', unit.lotCode)}
          ${fact('lbl_quantity', 'lblInventoryCountWarehouseQuantity', 1)}
          ${fact('lbl_committed_to_server', 'lblInventoryCountWarehouseCommittedToServer', committedText(unit))}
        </ul>
        ${deleteEntryRow({
          id: 'lnkDeleteSingleWarehouseEntry',
          place: warehouse,
          getUnit: () => getUnit(unit.id),
          remove: () => removeById(unit.id),
        })}
      </div>
    `;
  },
});

interface NotesPage {
  readonly warehouse: CountedPlace;
  readonly notes: string;
  readonly isLocked: boolean;
}

const notesId = 'txtInventoryCountNotes';

/** Stores the notes after each key press, because the phone may end the app while this page is open. */
async function write({ id }: CountedPlace, notes: string): Promise<void> {
  notesPage.change({ notes });
  await saveNotes(id, notes);
}

export const notesPage: Page<NotesPage> = page<NotesPage>({
  id: 'inventoryCountNotesScr',
  record: { warehouse: nowhere, notes: '', isLocked: true },
  view: ({ warehouse, notes, isLocked }) => html`
    ${pageHeader({
      title: warehouse.name,
      back: { id: 'backBtnInventoryCountNotes', onTap: pageFramework.goBack },
    })}
    <div class="content">
      <h2 class="lbl_notes">${label('lbl_notes')}</h2>
      <textarea id=${notesId} rows="8" autocorrect="off" aria-label=${label('lbl_notes')}
        ?disabled=${isLocked} ${textField({ value: notes, onType: (text) => tryCatch(() => write(warehouse, text)) })}></textarea>
      ${isLocked ? html`<p class="hint">${label('lbl_notes_with_units')}</p>` : nothing}
    </div>
  `,
  async arrive() {
    notesPage.change(await readNotes(notesPage.record.warehouse));
    document.getElementById(notesId)?.focus();
  },
});
