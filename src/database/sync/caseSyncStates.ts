/**
 * Reads whether the stored cases are up to date, for all cases of a user in one query. With thousands of cases, one
 * query for each case would take longer than the server's reply.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

export interface CaseSyncState {
  readonly id: number;
  readonly modifiedDate: string;
  /** 1 if the full case has to be downloaded. */
  readonly updateDetail: number | null;
  readonly isUnsent: 0 | 1;
  /** The time, in milliseconds, when the user's full row was last written. Null if there is no full row. */
  readonly fullRowTime: number | null;
}

export const selectStates = `
  SELECT id, modifiedDate, updateDetail, (${unsent.caseHeaders}) AS isUnsent, (
    SELECT CAST(lastModifiedTimeStamp AS INTEGER) FROM caseDetailFull
    WHERE userId = caseHeaders.userId AND id = caseHeaders.id
  ) AS fullRowTime
  FROM caseHeaders WHERE userId = ?`;

const flag = `
  UPDATE caseHeaders SET updateDetail = 1
  WHERE userId = ? AND id IN (SELECT value FROM json_each(?)) AND NOT (${unsent.caseHeaders})`;

export const caseSyncStates = {
  select: (userId: Id): Promise<CaseSyncState[]> => executeReader('customer', selectStates, [userId]),

  async selectOne(userId: Id, caseId: Id): Promise<CaseSyncState | undefined> {
    const [state] = await executeReader<CaseSyncState>('customer', `${selectStates} AND id = ?`, [
      userId,
      caseId,
    ]);
    return state;
  },

  /** Returns the ids of the cases that have a kit without any stored items. */
  async selectWithoutKitItems(userId: Id): Promise<number[]> {
    const sql = `
      SELECT DISTINCT caseId FROM assignedKits kits WHERE userId = ? AND NOT EXISTS (
        SELECT 1 FROM kitItems WHERE userId = kits.userId AND kitId = kits.id)`;
    const rows = await executeReader<{ caseId: number }>('customer', sql, [userId]);
    return rows.map(({ caseId }) => caseId);
  },

  ...tableChanges({
    /** Flags cases so that the next sync downloads them completely. Unsent cases are skipped. */
    flagForDownload: (userId: Id, caseIds: readonly Id[]): Steps => [
      { sql: flag, values: [userId, idList(caseIds)] },
    ],
  }),
};
