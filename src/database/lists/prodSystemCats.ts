/**
 * The categories of product systems in each branch. They come in the order of `sequence`, which is a text: 10 comes
 * before 9.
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
  /** The ids of its product systems, joined by "," with blanks around them. */
  readonly productSystemIDs: string;
}

/** Rows that differ in nothing but their place come once, in the first of the places. */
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

  /** `categoryIds` are ids joined by ",". */
  selectByProcedureCategory(
    userId: Id,
    branchId: Id,
    categoryIds: Id | null | undefined,
  ): Promise<ProdSystemCat[]> {
    const sql = select('AND id IN (SELECT value FROM json_each(?))');
    return executeReader('customer', sql, [userId, branchId, idList(categoryIds)]);
  },

  /** The procedure's categories that hold the product system. */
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
