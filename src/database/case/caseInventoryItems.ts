/** The single items that users request for a case, in addition to its kits. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface RequestedItem {
  readonly caseId: Id;
  readonly inventoryItemId: Id;
  readonly catNum: string;
  readonly qty: number;
  readonly description?: string | null;
  readonly businessUnitId?: Id | null;
}

interface RequestedItemRow extends Required<RequestedItem> {
  readonly userId: number;
  readonly caseId: number;
  readonly inventoryItemId: number;
}

const changes = tableChanges({
  saveMultiple: (userId: Id, items: readonly RequestedItem[] | null | undefined): Steps => [
    replaceRows(
      'caseInventoryItems',
      { userId },
      ['caseId', 'inventoryItemId', 'catNum', 'qty', 'description', 'businessUnitId'],
      items,
    ),
  ],

  deleteItems: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM caseInventoryItems WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

export const caseInventoryItems = {
  ...changes,

  /** Returns null if no items are requested. */
  async getItems(userId: Id, caseId: Id): Promise<RequestedItemRow[] | null> {
    const sql = 'SELECT * FROM caseInventoryItems WHERE userId = ? AND caseId = ?';
    const items = await executeReader<RequestedItemRow>('customer', sql, [userId, caseId]);
    return items.length > 0 ? items : null;
  },
};
