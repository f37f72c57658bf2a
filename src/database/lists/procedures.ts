/** The types of surgery. A procedure has one row for each branch and product system category that belong to it. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';

export interface ProcedureRecord {
  /** 1 if the procedure can be chosen for a case. */
  readonly active: number;
  readonly id: number;
  readonly name: string | null;
  /** The id of a single category, despite the plural name. */
  readonly productSystemCategoryIDs: Id | null;
  readonly branchId: number | null;
  readonly salesRepId: number | null;
  /** "0" if no kit check is allowed for the procedure. */
  readonly isMobileAvailabilityCheckAllowed: string | null;
}

export interface Procedure extends Omit<ProcedureRecord, 'salesRepId'> {
  readonly userId: number;
}

export const procedures = {
  ...referenceTable<ProcedureRecord>({
    table: 'procedures',
    columns: [
      'active',
      'id',
      'name',
      'productSystemCategoryIDs',
      'branchId',
      'salesRepId',
      'isMobileAvailabilityCheckAllowed',
    ],
    removeError: [1120, 'msgErrorDownloadingProcedures'],
  }),

  select(userId: Id): Promise<Procedure[]> {
    const sql = `
      SELECT userId, active, id, name, productSystemCategoryIDs, branchId, isMobileAvailabilityCheckAllowed
      FROM procedures WHERE userId = ? AND active = 1`;
    return executeReader('customer', sql, [userId]);
  },

  selectAllProcedures(userId: Id): Promise<Omit<Procedure, 'isMobileAvailabilityCheckAllowed'>[]> {
    const sql = `
      SELECT userId, active, id, name, productSystemCategoryIDs, branchId FROM procedures WHERE userId = ?`;
    return executeReader('customer', sql, [userId]);
  },

  /** Returns the active procedures from a sales representative's `procedureIds`, with one row for each category. */
  selectByProcIDAndBranchId(
    procedureIds: Id | null | undefined,
    branchId: Id,
    userId: Id,
  ): Promise<Omit<Procedure, 'branchId'>[]> {
    const sql = `
      SELECT DISTINCT userId, active, id, name, productSystemCategoryIDs, isMobileAvailabilityCheckAllowed
      FROM procedures
      WHERE userId = ? AND id IN (SELECT value FROM json_each(?)) AND branchId = ? AND active = 1
      ORDER BY name COLLATE NOCASE`;
    return executeReader('customer', sql, [userId, idList(procedureIds), branchId]);
  },
};
