/** The pages on which the stock of a hospital is counted. */
import { html } from 'lit-html';
import { type CountedPlace, isCommitting } from '../../bl/counts/commits.ts';
import {
  getEntries,
  getHospitals,
  getQuantity,
  getTotals,
  getUnit,
  removeByHospital,
  removeById,
  saveNewEntry,
  syncToServer,
  updateEntryIn,
} from '../../bl/counts/locationCount.ts';
import { isValidItem } from '../../bl/scans/scannedItem.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { CountedUnit } from '../../database/counts/countTable.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, fieldRow, valueRow } from '../rows.ts';
import { committedText } from './countedUnit.ts';
import { countPage, nowhere } from './countPage.ts';
import { deleteEntryRow } from './deleteEntry.ts';
import { placeList } from './placeList.ts';

export const hospitalListPage = placeList('inventoryCount', 'backBtnInventoryCount', async () =>
  (await getHospitals()).map(({ id, name }) => ({
    id,
    name,
    onTap: () => hospitalCountPage.open({ kind: 'hospital', id, name }),
  })),
);

export const hospitalCountPage = countPage<CountedUnit>({
  name: 'InventoryCount',
  wrapperId: 'inventoryCount_newEntryScrollWrapper',
  deleteAllId: 'lnkDeleteAllEntries',
  save: saveNewEntry,
  getQuantity,
  getEntries,
  getTotals,
  removeAll: removeByHospital,
  commit: syncToServer,
  async openEntry(hospital, unit) {
    const isStillHere = pageFramework.thisVisit();
    const { catalog, lotCode } = unit;
    const quantity = String(await getQuantity(hospital.id, unit));
    if (!isStillHere()) return;
    const entry = { catalog, lotCode, quantity };
    hospitalEntryPage.change({ hospital, unit, ...entry, stored: nameEntry(entry) });
    pageFramework.goToLeft(`#${hospitalEntryPage.id}`);
  },
});

interface EntryPage {
  readonly hospital: CountedPlace;
  readonly unit: CountedUnit | undefined;
  readonly catalog: string;
  readonly lotCode: string;
  readonly quantity: string;
  /** The stored entry as one text, to find out whether the user has changed the entry. */
  readonly stored: string;
}

const noEntry = { catalog: '', lotCode: '', quantity: '' };

const nameEntry = ({ catalog, lotCode, quantity }: typeof noEntry) =>
  `${catalog}, ${lotCode} \u00D7${quantity}`;

async function save(hospital: CountedPlace, unit: CountedUnit): Promise<void> {
  const { catalog, lotCode, quantity } = hospitalEntryPage.record;
  const item = { catalog: catalog.toUpperCase(), lotCode: lotCode.toUpperCase() };
  if (!isValidItem(item) || quantity === '') {
    throw new NumberedError(2016, message('msgInvalidCatorLotCode'));
  }
  await failingWith([1046, 'msgErrorUpdatingEntry'], () =>
    updateEntryIn(hospital.id, unit, item, Number(quantity)),
  );
  pageFramework.goBack();
}

export const hospitalEntryPage: Page<EntryPage> = page<EntryPage>({
  id: 'inventoryCount_newEntry_catalog',
  record: { hospital: nowhere, unit: undefined, ...noEntry, stored: nameEntry(noEntry) },
  unsaved({ hospital, stored, ...entered }) {
    const name = nameEntry(entered);
    return name === stored ? undefined : `${hospital.name}: ${name}`;
  },
  view({ hospital, unit, catalog, lotCode, quantity }) {
    if (!unit) return html``;
    const isSent = unit.committedToServer === 1;
    const isLocked = isSent || isCommitting(hospital);
    return html`
      ${pageHeader({
        title: hospital.name,
        back: { id: 'backBtnInventoryCount_newEntry_catalog', onTap: pageFramework.goBack },
        action: isSent
          ? undefined
          : html`<button id="saveInventoryCatalog" class="action" type="button" ?disabled=${isLocked}
              @click=${() => tryCatch(() => save(hospital, unit))}>${label('save')}</button>`,
      })}
      <div class="content">
        <ul class="list">
          ${fieldRow({
            id: 'lblInventoryCatalog',
            name: label('lbl_catalog'),
            value: catalog,
            takesScans: true,
            isLocked,
            onChange: (text) => hospitalEntryPage.change({ catalog: text }),
          })}
          ${fieldRow({
            id: 'lblInventoryCountLotCode',
            name: label('lbl_lot_code'),
            value: lotCode,
            takesScans: true,
            isLocked,
            onChange: (text) => hospitalEntryPage.change({ lotCode: text }),
          })}
          ${fieldRow({
            id: 'lblInventoryCountQuantity',
            name: label('lbl_quantity'),
            value: quantity,
            maxLength: 4,
            isNumber: true,
            isLocked,
            onChange: (text) => hospitalEntryPage.change({ quantity: text }),
          })}
        </ul>
        <ul class="list">
          ${valueRow({
            name: classLabel('lbl_committed_to_server'),
            valueId: 'lblInventoryCountCommittedToServer',
            value: committedText(unit),
          })}
        </ul>
        ${deleteEntryRow({
          id: 'lnkDeleteSingleEntry',
          place: hospital,
          getUnit: () => getUnit(unit.id),
          remove: () => removeById(unit.id),
        })}
      </div>
    `;
  },
});
