/**
 * How far each case of a user is in step with the server, for all cases at once: with thousands of them, asking
 * case by case takes longer than the server's reply.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { idList } from '../idList.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsent } from '../unsentCases.ts';

export interface CaseSyncState {
  readonly id: number;
  readonly modifiedDate: string;
  /** 1 while the full case is to be downloaded. */
  readonly updateDetail: number | null;
  readonly isUnsent: 0 | 1;
  /** When the user's full row was last written, in milliseconds; nothing while there is none. */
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

  /** Cases with a kit of which no item is on the device. */
  async selectWithoutKitItems(userId: Id): Promise<number[]> {
    const sql = `
      SELECT DISTINCT caseId FROM assignedKits kits WHERE userId = ? AND NOT EXISTS (
        SELECT 1 FROM kitItems WHERE userId = kits.userId AND kitId = kits.id)`;
    const rows = await executeReader<{ caseId: number }>('customer', sql, [userId]);
    return rows.map(({ caseId }) => caseId);
  },

  ...tableChanges({
    /** The cases are to be downloaded whole, unless they are unsent by now. */
    flagForDownload: (userId: Id, caseIds: readonly Id[]): Steps => [
      { sql: flag, values: [userId, idList(caseIds)] },
    ],
  }),
};
