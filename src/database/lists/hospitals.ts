/** The hospitals of the user's branches, with one row for each branch that serves a hospital. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';

export interface Hospital {
  readonly id: number;
  readonly name: string;
  readonly warehouseId: number | null;
  readonly billToNumber: string | null;
  /** The ids of addresses. The server sends a list. The table returns a text such as "3,7", or one id as a number. */
  readonly replAddresses: string | number | readonly number[] | null;
  readonly shipAddresses: string | number | readonly number[] | null;
  /** The currency of the prices in the hospital's cases. */
  readonly currencyCode: string | null;
  readonly branchId: number;
  readonly branchName: string;
}

export const hospitals = {
  ...referenceTable<Hospital>({
    table: 'hospitals',
    columns: [
      'id',
      'name',
      'warehouseId',
      'billToNumber',
      'replAddresses',
      'shipAddresses',
      'currencyCode',
      'branchId',
      'branchName',
    ],
    removeError: [1114, 'msgErrorDownloadingHospitals'],
  }),

  /**
   * Returns the rows of all hospitals, or only of the given hospital. A hospital has one row for each of its branches.
   */
  select(userId: Id, hospitalId?: Id | null): Promise<Hospital[]> {
    const sql = 'SELECT * FROM hospitals WHERE userId = ?1 AND (?2 IS NULL OR id = ?2) ORDER BY name';
    return executeReader('customer', sql, [userId, hospitalId || null]);
  },

  /** Returns the hospitals from a sales representative's `hospitalIds` that belong to one of the branches. */
  selectHospitalsByIds(
    hospitalIds: string | null | undefined,
    userId: Id,
    branches: readonly Id[],
  ): Promise<Hospital[]> {
    const sql = `
      SELECT * FROM hospitals
      WHERE userId = ?
        AND id IN (SELECT value FROM json_each(?))
        AND branchId IN (SELECT value FROM json_each(?))
      ORDER BY name`;
    return executeReader('customer', sql, [userId, idList(hospitalIds), idList(branches)]);
  },
};
