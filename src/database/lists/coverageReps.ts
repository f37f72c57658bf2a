/** The people who can take the place of a sales representative at a surgery, for each branch. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { referenceTable } from '../referenceTable.ts';
import { currentSession } from '../session/currentSession.ts';

export interface CoverageRep {
  /** The person's user id. 0 stands for "Not Specified". */
  readonly coverageRepId: number;
  /** The `originalSalesRepID` of the sales representative. 0 means all representatives of the branch. */
  readonly salesRepId: number;
  readonly coverageRepName: string;
  readonly branchId: number;
}

export const coverageReps = {
  ...referenceTable<CoverageRep>({
    table: 'coverageReps',
    columns: ['coverageRepId', 'salesRepId', 'coverageRepName', 'branchId'],
    removeError: [1111, 'msgErrorDownloadingCoverageRep'],
  }),

  /** Returns the people who can take the place of this representative at a surgery. Rejects if there are none. */
  async selectCoverageRepsByUserIdBranchId(
    branchId: Id,
    userId: Id,
    originalSalesRepId: Id,
  ): Promise<Pick<CoverageRep, 'coverageRepName' | 'coverageRepId'>[]> {
    const sql = `
      SELECT coverageRepName, coverageRepId FROM coverageReps
      WHERE branchId = ? AND userId = ? AND salesRepId IN (?, 0)`;
    const rows = await executeReader<CoverageRep>('customer', sql, [branchId, userId, originalSalesRepId]);
    if (rows.length === 0) throw new Error(`Branch ${branchId} has no coverage representatives.`);
    return rows;
  },

  /** Rejects if the id is unknown. */
  async selectCoverageRepName(coverageRepId: Id): Promise<string> {
    const sql = `
      SELECT coverageRepName AS name FROM coverageReps
      WHERE userId = ? AND coverageRepId = ? ORDER BY rowid LIMIT 1`;
    const values = [currentSession.select().userId, coverageRepId];
    const [row] = await executeReader<{ name: string }>('customer', sql, values);
    if (!row) throw new Error(`No coverage representative has the id ${coverageRepId}.`);
    return row.name;
  },
};
