/** The single items that a case requests in addition to its kits. */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { type Id, isSameId } from '../../core/id.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import type { CatalogItem } from '../../database/lists/inventoryItem.ts';
import { isNewCase, type OpenCase } from './openCase.ts';
import { changeNeeds } from './productSystems.ts';
import type { CaseState } from './statusRules.ts';

const isOf = (id: Id) => (item: RequestedItem) => isSameId(item.inventoryItemId, id);

export const countItems = ({ record }: OpenCase): number =>
  record.requestedItems.reduce((sum, { qty }) => sum + qty, 0);

/** Once the kits are being packed, only the office can remove an item. */
export const canRemoveItems = (openCase: CaseState): boolean =>
  isNewCase(openCase) || openCase.original.caseStatusID === CASE_STATUS_CODE.NEW;

export const removeItem = (openCase: OpenCase, id: Id): void =>
  changeNeeds(openCase, {
    requestedItems: openCase.record.requestedItems.filter((item) => !isOf(id)(item)),
  });

/** Removes the item if the quantity is 0. */
export function setItemQuantity(openCase: OpenCase, id: Id, qty: number): void {
  if (qty <= 0) {
    removeItem(openCase, id);
    return;
  }
  const { requestedItems: items } = openCase.record;
  if (items.find(isOf(id))?.qty === qty) return;
  const requestedItems = items.map((item) => (isOf(id)(item) ? { ...item, qty } : item));
  changeNeeds(openCase, { requestedItems });
}

/** If the case already requests the item, increases the quantity by 1. */
export function addItem(openCase: OpenCase, item: CatalogItem): void {
  const { id, catNum, description, businessUnitId } = item;
  const items = openCase.record.requestedItems;
  const known = items.find(isOf(id));
  if (known) {
    setItemQuantity(openCase, id, known.qty + 1);
    return;
  }
  const added = { caseId: openCase.id, inventoryItemId: id, catNum, qty: 1, description, businessUnitId };
  changeNeeds(openCase, { requestedItems: [...items, added] });
}
