/** The types of kits that a case can request, with one row for each branch that offers a type. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';

interface ProductSystemRecord {
  readonly description: string | null;
  readonly id: number;
  readonly branchId: number;
  readonly name: string;
}

interface ProductSystem extends Omit<ProductSystemRecord, 'branchId'> {
  readonly userId: number;
}

export const productSystems = {
  ...referenceTable<ProductSystemRecord>({
    table: 'productSystems',
    columns: ['description', 'id', 'branchId', 'name'],
    removeError: [1093, 'msgErrorDownloadingProductSystems'],
  }),

  /** Returns one row for each branch of a product system. */
  select(userId: Id): Promise<ProductSystem[]> {
    const sql = 'SELECT userId, description, id, name FROM productSystems WHERE userId = ?';
    return executeReader('customer', sql, [userId]);
  },

  /** `products` contains ids with "," between them. */
  selectByProducts(userId: Id, products: Id | null | undefined): Promise<ProductSystem[]> {
    const sql = `
      SELECT DISTINCT userId, description, id, name FROM productSystems
      WHERE userId = ? AND id IN (SELECT value FROM json_each(?))`;
    return executeReader('customer', sql, [userId, idList(products)]);
  },

  selectByProductsByBranchId(
    userId: Id,
    products: Id | null | undefined,
    branchId: Id | null | undefined,
  ): Promise<ProductSystem[]> {
    const sql = `
      SELECT DISTINCT userId, description, id, name FROM productSystems
      WHERE userId = ? AND id IN (SELECT value FROM json_each(?)) AND branchId IN (SELECT value FROM json_each(?))`;
    return executeReader('customer', sql, [userId, idList(products), idList(branchId)]);
  },
};
