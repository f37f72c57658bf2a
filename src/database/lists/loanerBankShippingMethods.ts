/**
 * The shipping methods (carriers) for requests to a loaner bank, for each branch. Methods that the server no longer
 * sends are kept, because a shipment on its way may still contain them.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';
import type { ShippingMethod } from './shippingMethods.ts';

export const loanerBankShippingMethods = {
  ...referenceTable<ShippingMethod>({
    table: 'loanerBankShippingMethods',
    columns: ['id', 'branchId', 'name'],
    removeError: [1135, 'msgErrorDownloadingShipMethods'],
  }),

  selectByBranchId(userId: Id, branchId: Id): Promise<Omit<ShippingMethod, 'branchId'>[]> {
    const sql =
      'SELECT id, name FROM loanerBankShippingMethods WHERE userId = ? AND branchId = ? ORDER BY id';
    return executeReader('customer', sql, [userId, branchId]);
  },
};
