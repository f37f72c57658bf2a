/** The shipping methods (carriers) that can be chosen in the shipping instructions of a case, for each branch. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';

export interface ShippingMethod {
  readonly id: number;
  readonly name: string | null;
  readonly branchId: number;
}

export const shippingMethods = {
  ...referenceTable<ShippingMethod>({
    table: 'shippingMethods',
    columns: ['id', 'name', 'branchId'],
    removeError: [1135, 'msgErrorDownloadingShipMethods'],
  }),

  /** Returns the methods in the order in which the server sends them. */
  selectByBranchId(userId: Id, branchId: Id): Promise<Omit<ShippingMethod, 'branchId'>[]> {
    const sql = 'SELECT id, name FROM shippingMethods WHERE userId = ? AND branchId = ? ORDER BY rowid';
    return executeReader('customer', sql, [userId, branchId]);
  },
};
