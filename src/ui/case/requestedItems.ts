/** The pages for the single items that a case requests: the search in the catalog, the list of items, and one item. */
import { html, nothing } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import {
  addItem,
  canRemoveItems,
  countItems,
  removeItem,
  setItemQuantity,
} from '../../bl/case/requestedItems.ts';
import { inventoryItem } from '../../bl/lists/inventoryItem.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { classLabel, emptyRow, fieldRow, tapRow, valueRow } from '../rows.ts';
import { backToCaseButton, cartButton } from './caseLinks.ts';
import { type CasePage, casePage } from './casePage.ts';
import { heldItem } from './itemLine.ts';
import { itemSearch, pageSize } from './itemSearch.ts';

const requestedCart = {
  id: 'inventoryCart',
  labelKey: 'a_cart_requested_inventory_items',
  countClass: 'inventoryCartCount',
};

export const itemRequestPage = itemSearch({
  id: 'case_requested_inventory_items',
  backId: 'btn_case_requested_inventory_items',
  wrapperId: 'case_requested_inventory_itemsScrollWrapper',
  heading: 'a_request_inventory_items_search',
  fields: [
    { id: 'txt_catnum_request_inventory', name: 'lbl_catalog_number' },
    { id: 'txt_desc_request_inventory', name: 'lbl_description' },
  ],
  isLocked: ({ isLooseItemsTempKitEnabled }) => !isLooseItemsTempKitEnabled,
  find: async (_, [cat = '', desc = ''], page) =>
    (await inventoryItem.getPageNoCapItem(cat, desc, page, pageSize)) ?? [],
  line: ({ catNum, description }) => ({ catalog: catNum.toUpperCase(), description }),
  onChoose: addItem,
  unitsInCart: ({ record }) =>
    record.requestedItems.map(({ catNum, qty }) => ({ catalog: catNum, quantity: qty })),
  cart: (units) => cartButton({ ...requestedCart, units, opens: '#case_requested_inventory_items_view' }),
});

/** Returns false if the user cancels. */
async function remove(openCase: OpenCase, id: Id): Promise<boolean> {
  const isMeant = await confirmDestruction(2005, message('msgRemoveInventoryEntry'));
  if (isMeant) removeItem(openCase, id);
  return isMeant;
}

const shownItem = ({ catNum, description }: RequestedItem) => ({
  catalog: catNum.toUpperCase(),
  description: description ?? '',
});

interface ItemList {
  /** The id of the item whose quantity the buttons change. */
  readonly selectedId: Id | undefined;
}

function itemRow(openCase: OpenCase, item: RequestedItem, isSelected: boolean) {
  const { inventoryItemId: id, qty } = item;
  return heldItem({
    ...shownItem(item),
    quantity: qty,
    isSelected,
    onSelect: () => requestedItemsPage.change({ selectedId: isSelected ? undefined : id }),
    stepper: openCase.isLooseItemsTempKitEnabled
      ? {
          id: 'spanInventoryItemDetailQty',
          quantity: qty,
          lessId: 'btnInventoryItemMinus',
          moreId: 'btnInventoryItemPlus',
          onStep: (steps) => setItemQuantity(openCase, id, qty + steps),
        }
      : undefined,
    deleteId: `btn_delete_${id}`,
    onDelete: canRemoveItems(openCase) ? () => remove(openCase, id) : undefined,
    onInfo: () => requestedItemPage.open(openCase, { item, quantity: qty }),
  });
}

export const requestedItemsPage: CasePage<ItemList> = casePage<ItemList>({
  id: 'case_requested_inventory_items_view',
  record: { selectedId: undefined },
  backId: 'btn_back_case_requested_inventory_items_view',
  action: (openCase) => cartButton({ ...requestedCart, units: countItems(openCase) }),
  body(openCase, { selectedId }) {
    const items = openCase.record.requestedItems;
    return html`
      <div class="content">
        <h2 class="a_cart_requested_inventory_items">${label('a_cart_requested_inventory_items')}</h2>
        <ul id="case_requested_inventory_items_list" class="list">
          ${items.map((item) => itemRow(openCase, item, item.inventoryItemId === selectedId))}
          ${emptyRow(items)}
        </ul>
      </div>
      <footer class="bottom">${backToCaseButton()}</footer>
    `;
  },
  leave: () => requestedItemsPage.change({ selectedId: undefined }),
});

interface ItemEdit {
  readonly item: RequestedItem | undefined;
  readonly quantity: number;
}

export const requestedItemPage: CasePage<ItemEdit> = casePage<ItemEdit>({
  id: 'caseDetailList_inventory_addItems_catalog',
  record: { item: undefined, quantity: 1 },
  backId: 'btnBackInventoryAddItem',
  unsaved: ({ item, quantity }) =>
    item && quantity !== item.qty ? `${shownItem(item).catalog} \u00D7${quantity}` : undefined,
  body(openCase, { item, quantity }) {
    if (!item) return html``;
    const { catalog, description } = shownItem(item);
    const { inventoryItemId: id } = item;
    const canChange = openCase.isLooseItemsTempKitEnabled;
    const save = () => {
      setItemQuantity(openCase, id, requestedItemPage.record.quantity);
      pageFramework.goBack();
    };
    const removeHere = async () => {
      if (await remove(openCase, id)) pageFramework.goBack();
    };
    return html`
      <div class="content">
        <ul class="list">
          ${valueRow({ name: classLabel('lbl_catalog'), value: catalog })}
          ${valueRow({ name: classLabel('lbl_description'), value: description })}
          ${fieldRow({
            id: 'txtInventoryQuantity',
            name: label('lbl_quantity'),
            value: String(quantity),
            maxLength: 4,
            isNumber: true,
            isLocked: !canChange,
            // An empty field counts as 1. With 0, the item is removed.
            onChange: (text) => requestedItemPage.change({ quantity: text === '' ? 1 : Number(text) }),
          })}
        </ul>
        ${
          canRemoveItems(openCase)
            ? html`<ul class="list">
                ${tapRow({
                  id: 'lnkInventoryDeleteSingleEntry',
                  name: label('lbl_delete'),
                  kind: 'danger',
                  onTap: removeHere,
                })}
              </ul>`
            : nothing
        }
      </div>
      ${
        canChange
          ? html`<footer class="bottom">
              <button id="btnSaveInventoryCatalog" class="primary" type="button" @click=${save}
                >${label('save')}</button>
            </footer>`
          : nothing
      }
    `;
  },
});
