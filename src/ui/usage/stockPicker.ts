/** The pages on which the user picks used items from the last downloaded stock of a location. */
import { html } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { locationInventory } from '../../bl/lists/locationInventory.ts';
import { warehouses } from '../../bl/lists/warehouses.ts';
import { addUnits } from '../../bl/usage/addUnits.ts';
import { chooseLocation, type StockLocation, usageChoices } from '../../bl/usage/usageChoices.ts';
import { confirm, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { Warehouse } from '../../database/lists/warehouses.ts';
import { casePage } from '../case/casePage.ts';
import { itemSearch, pageSize } from '../case/itemSearch.ts';
import { icons } from '../icons.ts';
import { classLabel, tapRow } from '../rows.ts';
import { usageCart } from './itemPickers.ts';

const neverFetched = '00/00/00';

async function openLocation(openCase: OpenCase, { id, name, inventoryDate }: Warehouse): Promise<void> {
  await chooseLocation(openCase, { id, name: name ?? '', inventoryDate });
  stockPicker.open(openCase, {});
  if ((await locationInventory.getCount(id)) === 0) {
    throw new NumberedError(2023, message('msgRefreshInventoryLocation'));
  }
}

export const stockLocationsPage = casePage({
  id: 'caseDetailList_usage_inventory_locations',
  record: { locations: [] as readonly Warehouse[] },
  backId: 'backBtnCaseDetailList_usage_inventory_locations',
  body: (openCase, { locations }) => html`<div class="content">
    <h2 class="lbl_select_inventory_location">${label('lbl_select_inventory_location')}</h2>
    <div class="columns">${classLabel('lbl_location_name')} ${classLabel('lbl_location_refresh_date')}</div>
    <ul class="list">
      ${locations.map((location) =>
        tapRow({
          id: `stockLocation${location.id}`,
          name: location.name,
          value: location.inventoryDate ?? neverFetched,
          kind: 'next',
          onTap: () => openLocation(openCase, location),
        }),
      )}
    </ul>
  </div>`,
  read: async (openCase) => ({ locations: await warehouses.getAllByBranchId(openCase) }),
});

/**
 * The locations whose stock is being downloaded. While a download is "running", Back asks whether to stop the download.
 * After the user has stopped the download, Back leaves the page.
 */
const refreshing = new Map<StockLocation['id'], 'running' | 'stopped'>();

async function locationRefresh(openCase: OpenCase, location: StockLocation): Promise<void> {
  refreshing.set(location.id, 'running');
  stockPicker.draw();
  try {
    const inventoryDate = await failingWith(message('msgErrorDownloadUnfinished'), () =>
      locationInventory.downloadInventory(location.id),
    );
    const choices = usageChoices(openCase);
    if (choices.location?.id === location.id) choices.location = { ...choices.location, inventoryDate };
  } finally {
    refreshing.delete(location.id);
    stockPicker.draw();
  }
}

async function back(openCase: OpenCase): Promise<void> {
  const { location } = usageChoices(openCase);
  if (location && refreshing.get(location.id) === 'running') {
    if (!(await confirm(2008, message('msgCancellingRefresh')))) return;
    locationInventory.cancelDownload();
    if (refreshing.has(location.id)) refreshing.set(location.id, 'stopped');
    return;
  }
  pageFramework.goBack();
}

function aboutLocation(openCase: OpenCase) {
  const { location } = usageChoices(openCase);
  if (!location) return html``;
  const isRefreshing = refreshing.has(location.id);
  return html`<ul class="list">
    <li class="row">
      <span><strong>${location.name}</strong><br /><small>${label('lbl_last_refresh_date')}: <span
        id="lblUsageLocationRefreshDate">${location.inventoryDate ?? neverFetched}</span></small></span>
      <span class="value"></span>
      <button id="btnUsageLocationRefresh" class="icon ${isRefreshing ? 'spinning' : ''}" type="button"
        ?disabled=${isRefreshing} aria-label=${label('lbl_location_refresh_date')}
        @click=${() => tryCatch(() => locationRefresh(openCase, location))}>${icons.sync}</button>
    </li>
  </ul>`;
}

export const stockPicker = itemSearch({
  id: 'caseDetailList_usage_location',
  backId: 'backBtnCaseDetailList_usage_location',
  back,
  wrapperId: 'caseDetailList_usage_locationScrollWrapper',
  above: aboutLocation,
  fields: [
    { id: 'txtUsageLocationCatNum', name: 'lbl_catalog_number' },
    { id: 'txtUsageLocationDescription', name: 'lbl_description' },
    { id: 'txtUsageLocationKitName', name: 'lbl_kit_name' },
  ],
  isTakenOnce: true,
  find(openCase, [cat = '', desc = '', kit = ''], page) {
    const { location } = usageChoices(openCase);
    return locationInventory.getPage(location?.id ?? '', cat, desc, kit, page, pageSize);
  },
  line: ({ catNum, lotCode, description, rfid, kitName, qty }) => ({
    catalog: catNum,
    lotCode: lotCode ?? '',
    description: description ?? '',
    rfid: rfid ?? '',
    kitName: kitName ?? '',
    available: qty,
  }),
  onChoose: (openCase, { catNum, lotCode, currencyCode, rfid }) =>
    addUnits(
      openCase,
      { catalog: catNum, lotCode: lotCode ?? '', currencyCode, rfid: rfid ?? '' },
      usageChoices(openCase).selectItems,
    ),
  ...usageCart,
});
