/**
 * The categories of product systems in each branch, sorted by `sequence`. This column is a text, so "10" is before "9".
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList, storedIds } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';

interface ProdSystemCatRecord {
  readonly id: number;
  readonly name: string;
  readonly productSystemIDs?: readonly number[] | null;
  readonly branchId: number;
  readonly sequence?: Id | null;
}

export interface ProdSystemCat {
  readonly userId: number;
  readonly id: number;
  readonly name: string;
  /** The ids of the category's product systems, for example " 3,  7". */
  readonly productSystemIDs: string;
}

/** Selects categories. Rows that differ only in `sequence` are returned once, at the lowest `sequence`. */
const select = (condition: string) => `
  SELECT userId, id, name, productSystemIDs FROM prodSystemCats
  WHERE userId = ? AND branchId = ? ${condition}
  GROUP BY userId, id, name, productSystemIDs ORDER BY min(sequence)`;

export const prodSystemCats = {
  ...referenceTable<ProdSystemCatRecord>({
    table: 'prodSystemCats',
    columns: [
      'id',
      'name',
      [
        'productSystemIDs',
        ({ productSystemIDs }) => (productSystemIDs ?? []).map((id) => ` ${id}`).join(', '),
      ],
      'branchId',
      'sequence',
    ],
    removeError: [1090, 'msgErrorDownloadingProdSysCats'],
  }),

  /** `categoryIds` contains ids with "," between them. */
  selectByProcedureCategory(
    userId: Id,
    branchId: Id,
    categoryIds: Id | null | undefined,
  ): Promise<ProdSystemCat[]> {
    const sql = select('AND id IN (SELECT value FROM json_each(?))');
    return executeReader('customer', sql, [userId, branchId, idList(categoryIds)]);
  },

  /** Returns the procedure's categories that contain the product system. */
  selectByProcedureCategoryByProductSystemsAndProcedure(
    userId: Id,
    branchId: Id,
    procedureId: Id,
    productSystemId: Id,
  ): Promise<ProdSystemCat[]> {
    const sql = select(`
      AND id IN (SELECT productSystemCategoryIDs FROM procedures WHERE userId = prodSystemCats.userId AND id = ?)
      AND CAST(? AS TEXT) IN (SELECT value FROM json_each(${storedIds('productSystemIDs')}))`);
    return executeReader('customer', sql, [userId, branchId, procedureId, productSystemId]);
  },
};
