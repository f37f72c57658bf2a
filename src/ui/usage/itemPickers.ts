/** The pages on which the user picks used items from the assigned kits or the catalog. Each tap adds one unit. */
import { inventoryItem } from '../../bl/lists/inventoryItem.ts';
import { addUnits } from '../../bl/usage/addUnits.ts';
import { getEntries, getFreeKitItems } from '../../bl/usage/usage.ts';
import { usageChoices } from '../../bl/usage/usageChoices.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import { cartButton, cartOfUsage } from '../case/caseLinks.ts';
import { itemSearch, pageSize } from '../case/itemSearch.ts';

/** The cart button of all pages that add used items. */
export const usageCart = {
  unitsInCart: getEntries,
  cart: (units: number) => cartButton({ ...cartOfUsage, units, opens: '#caseDetailList_usage_list' }),
};

/**
 * Ignores a search text of one letter. Catalog numbers and lots must begin with the search text, so one letter would
 * hide nearly all items.
 */
const orEverything = (text = '') => (text.length < 2 ? '' : text);

export const assignedKitsPicker = itemSearch({
  id: 'caseDetailList_usage_assignedKits',
  backId: 'backBtnCaseDetailList_usage_assignedKits',
  wrapperId: 'caseDetailList_usage_assignedKitsScrollWrapper',
  heading: 'lbl_select_from_assigned_kits',
  fields: [
    { id: 'txtUsageAssignedKitsCatNum', name: 'lbl_catalog_number' },
    { id: 'txtUsageAssignedKitsLotCode', name: 'lbl_lot_code' },
    { id: 'txtUsageAssignedKitsDescription', name: 'lbl_description' },
  ],
  isShownWhole: true,
  isTakenOnce: true,
  async find(openCase, texts, page) {
    const { userId, id, original } = openCase;
    if (original.caseStatusID === CASE_STATUS_CODE.CHECKED_IN) {
      toastMsg.caseCheckedInStatusSelectUsageScr();
      return [];
    }
    const [catNum, lotCode, desc] = texts.map(orEverything);
    return KitItems.selectByCaseIdPaged(
      userId,
      id,
      catNum ?? '',
      lotCode ?? '',
      desc ?? '',
      '',
      page,
      pageSize,
    );
  },
  selectFree: getFreeKitItems,
  line: ({ catNum, lotCode, desc, rfid }) => ({
    catalog: catNum ?? '',
    lotCode: lotCode ?? '',
    description: desc ?? '',
    rfid: rfid ?? '',
  }),
  onChoose: (openCase, { id, catNum, lotCode, currencyCode, rfid }) =>
    addUnits(
      openCase,
      {
        catalog: catNum ?? '',
        lotCode: lotCode ?? '',
        currencyCode: currencyCode ?? '',
        rfid: rfid ?? '',
        kitItemId: id,
      },
      usageChoices(openCase).selectItems,
    ),
  ...usageCart,
});

export const catalogPicker = itemSearch({
  id: 'caseDetailList_usage_catalog',
  backId: 'backBtnCaseDetailList_usage_catalog',
  wrapperId: 'caseDetailList_usage_catalogScrollWrapper',
  heading: 'lbl_select_from_catalog',
  fields: [
    { id: 'txtUsageCatalogCatNum', name: 'lbl_catalog_number' },
    { id: 'txtUsageCatalogDescription', name: 'lbl_description' },
  ],
  find: async (_, [cat = '', desc = ''], page) =>
    (await inventoryItem.getPage(cat, desc, page, pageSize)) ?? [],
  line: ({ catNum, description }) => ({ catalog: catNum, description: description ?? '' }),
  onChoose: (openCase, { catNum, currencyCode }) =>
    addUnits(
      openCase,
      { catalog: catNum, lotCode: '', currencyCode, rfid: '' },
      usageChoices(openCase).selectItems,
    ),
  ...usageCart,
});
