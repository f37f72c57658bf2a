/**
 * The sales representatives for whom the user can enter cases, with one row for each of their branches. A
 * representative has two ids: cases contain `salesRepID`, which is the person's user id. Addresses, warehouses and
 * coverage representatives contain `originalSalesRepID`.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';
import { currentSession } from '../session/currentSession.ts';

export interface SalesRepRecord {
  readonly salesRepID: number;
  readonly originalSalesRepID: number;
  readonly salesRepName: string;
  readonly warehouseId: number;
  readonly branchId: number;
  readonly hospitalIds?: readonly number[] | null;
  readonly physicianIds?: readonly number[] | null;
  /** The server spells this field wrongly. */
  readonly prodedureIds?: readonly number[] | null;
  readonly productSystemIds?: readonly number[] | null;
}

/** What can be chosen for a representative's cases, as ids with "," between them. */
interface LinkedIds {
  readonly hospitalIds: string | null;
  readonly physicianIds: string | null;
  readonly procedureIds: string | null;
  readonly productSystemIds: string | null;
}

/** Returns one of the four lists, from the representative's first branch. Empty if the representative is unknown. */
async function linkedIds(salesRepId: Id, list: keyof LinkedIds): Promise<string> {
  const sql = `
    SELECT hospitalIds, physicianIds, procedureIds, productSystemIds FROM salesReps
    WHERE userId = ? AND salesRepID = ? ORDER BY branchId LIMIT 1`;
  const [row] = await executeReader<LinkedIds>('customer', sql, [currentSession.select().userId, salesRepId]);
  return row?.[list] ?? '';
}

export const salesReps = {
  ...referenceTable<SalesRepRecord>({
    table: 'salesReps',
    columns: [
      'salesRepID',
      'originalSalesRepID',
      'salesRepName',
      'warehouseId',
      'hospitalIds',
      'physicianIds',
      'branchId',
      ['procedureIds', 'prodedureIds'],
      'productSystemIds',
    ],
    removeError: [1111, 'msgErrorDownloadingSalesReps'],
  }),

  selectSalesRepCaseCreate(userId: Id): Promise<{ salesRepID: number; salesRepName: string }[]> {
    const sql = 'SELECT DISTINCT salesRepID, salesRepName FROM salesReps WHERE userId = ?';
    return executeReader('customer', sql, [userId]);
  },

  selectAllSalesReps(userId: Id): Promise<{ salesRepID: number }[]> {
    return executeReader('customer', 'SELECT DISTINCT salesRepID FROM salesReps WHERE userId = ?', [userId]);
  },

  /**
   * Returns the ids of the hospitals, physicians, procedures and product systems of all representatives of the branch.
   * Each of the four lists is null if no representative has such a list.
   */
  async selectSalesRepByUserIdAndBranchId(userId: Id, branchId: Id): Promise<LinkedIds> {
    const sql = `
      SELECT group_concat(hospitalIds) AS hospitalIds, group_concat(physicianIds) AS physicianIds,
        group_concat(procedureIds) AS procedureIds, group_concat(productSystemIds) AS productSystemIds
      FROM salesReps WHERE userId = ? AND branchId = ?`;
    const [row] = await executeReader<LinkedIds>('customer', sql, [userId, branchId]);
    return row as LinkedIds;
  },

  selectHospitalIdsBYSalesRepId: (salesRepId: Id) => linkedIds(salesRepId, 'hospitalIds'),
  selectPhyscialIdsBYSalesRepId: (salesRepId: Id) => linkedIds(salesRepId, 'physicianIds'),
  selectProcedureBySalesRepId: (salesRepId: Id) => linkedIds(salesRepId, 'procedureIds'),
  selectProductSystemBySalesRepId: (salesRepId: Id) => linkedIds(salesRepId, 'productSystemIds'),

  /** Rejects if the representative is unknown. Addresses cannot be selected without an `originalSalesRepID`. */
  async selectOriginalSalesRepId(salesRepId: Id): Promise<number> {
    const sql = `
      SELECT originalSalesRepID AS id FROM salesReps
      WHERE userId = ? AND salesRepID = ? ORDER BY branchId LIMIT 1`;
    const values = [currentSession.select().userId, salesRepId];
    const [row] = await executeReader<{ id: number }>('customer', sql, values);
    if (!row) throw new Error(`No sales representative has the user id ${salesRepId}.`);
    return row.id;
  },
};
