/**
 * The cases as the case list shows them, and the marks by which they are kept in step with the server: `noSave`
 * "*" for a case with changes that the server has not accepted, `updateDetail` 1 for one whose full record is to be
 * downloaded.
 */
import dayjs, { type ConfigType } from 'dayjs';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { countRows } from '../countRows.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { unsent, upperBorderId } from '../unsentCases.ts';
import { editedColumns, type HeaderValues, insertDownloadedHeaders, insertHeader } from './caseHeaderRows.ts';
import { selectFilter } from './caseList.ts';
import { type CaseHeader, surgeryTimestamp } from './caseRecords.ts';
import { type ColumnValues, caseRow } from './caseRow.ts';
import { keepOwnRow } from './fullCaseRows.ts';
import { goingCases, outsideDays, type SparedDays } from './purgeWindow.ts';
import { selectForSOF } from './salesOrderForm.ts';

type Columns = ColumnValues<CaseHeader>;

const { change, selectColumn, selectColumnOfAnyUser } = caseRow<CaseHeader>('caseHeaders');

const surgeryTime = (procDateTime: SqlValue): Columns => ({
  procDateTime,
  timestamp: surgeryTimestamp(procDateTime) ?? 0,
});

const changes = tableChanges({
  /** Replaces the whole row. */
  insert: (userId: Id, record: HeaderValues): Steps => [insertHeader(userId, record)],

  /** For headers from the server: a case that is marked "*" keeps its row. */
  saveMultiple: (userId: Id, records: readonly HeaderValues[] | null | undefined): Steps => [
    insertDownloadedHeaders(userId, records),
  ],

  /** Rewrites what the case's own page can change, the manufacturer's case id from the third value. */
  update: (userId: Id, record: HeaderValues, manufacturerCaseNamedValue: SqlValue): Steps =>
    change(userId, record.id, editedColumns(record, manufacturerCaseNamedValue)),

  /** Marks the case of the third value; a case that has just got its server id is already found under that. */
  updateNoSave: (userId: Id, _formerId: Id, caseId: Id, noSave: '*' | ''): Steps => [
    ...(noSave ? keepOwnRow(userId, caseId) : []),
    ...change(userId, caseId, { noSave, updateDetail: 0 }),
  ],

  /** Marks all cases of the user that the server does not know yet. */
  updateNoSaveOffline: (noSave: '*' | '', userId: Id): Steps => [
    {
      sql: 'UPDATE caseHeaders SET noSave = ? WHERE userId = ? AND id < ?',
      values: [noSave, userId, upperBorderId],
    },
  ],

  removeUsageMarkOnCancel: (userId: Id, caseId: Id): Steps => change(userId, caseId, { noSave: '' }),

  changeUpdateDetail: (userId: Id, caseId: Id, updateDetail: 0 | 1): Steps =>
    change(userId, caseId, { updateDetail }),

  updateModfiedDateAndUpdateDetail: (
    userId: Id,
    caseId: Id,
    modifiedDate: string,
    updateDetail: 0 | 1,
    procDateTime: string,
  ): Steps => change(userId, caseId, { modifiedDate, updateDetail, ...surgeryTime(procDateTime) }),

  updateUsageStatus: (userId: Id, caseId: Id, usageStatus: number): Steps =>
    change(userId, caseId, { usageStatus }),

  /** Prices were sent: usage and prices are locked. */
  updateCaseUsageStatus: (userId: Id, caseId: Id): Steps => change(userId, caseId, { usageStatus: 3 }),

  updateModfiedDate: (userId: Id, caseId: Id, modifiedDate: string): Steps =>
    change(userId, caseId, { modifiedDate }),

  updateUsageTimestamp: (userId: Id, caseId: Id, usageTimestamp: string | null): Steps =>
    change(userId, caseId, { usageTimestamp }),

  updateImageCount: (userId: Id, caseId: Id, imageCount: number): Steps =>
    change(userId, caseId, { imageCount }),

  updateImageCountWhenDelete: (userId: Id, caseId: Id): Steps => [
    {
      sql: 'UPDATE caseHeaders SET imageCount = imageCount - 1 WHERE userId = ? AND id = ?',
      values: [userId, caseId],
    },
  ],

  updateCaseHeaderStatus: (userId: Id, caseId: Id): Steps =>
    change(userId, caseId, { caseStatusID: CASE_STATUS_CODE.NEW }),

  updateSurgeryDateTime: (userId: Id, caseId: Id, procDateTime: string): Steps =>
    change(userId, caseId, surgeryTime(procDateTime)),

  /** For a physician who was entered by the national provider id and is now known to the server. */
  updatePhysicianId: (userId: Id, physicianId: Id, providerId: Id): Steps => [
    {
      sql: 'UPDATE caseHeaders SET physicianID = ? WHERE userId = ? AND physicianID = ?',
      values: [physicianId, userId, providerId],
    },
  ],

  updateCustom: (userId: Id, caseId: Id, columns: Columns): Steps => change(userId, caseId, columns),

  // Every removal leaves out the cases that the server does not have in full. `removeCases` and `purgeCases` take a
  // case together with its full row, its kits and their items.

  removeById: (userId: Id, caseId: Id): Steps => [
    {
      sql: `DELETE FROM caseHeaders WHERE userId = ? AND id = ? AND NOT (${unsent.caseHeaders})`,
      values: [userId, caseId],
    },
  ],

  remove: (userId: Id): Steps => [
    { sql: `DELETE FROM caseHeaders WHERE userId = ? AND NOT (${unsent.caseHeaders})`, values: [userId] },
  ],

  /** See `purgeCases`. */
  removeOld: (userId: Id, lower: ConfigType, upper: ConfigType, spared?: SparedDays): Steps => [
    {
      sql: `DELETE FROM caseHeaders WHERE userId = ?1 AND id IN (${goingCases})`,
      values: outsideDays(userId, lower, upper, spared),
    },
  ],

  /** The cases of the days from `start` to `end`, both included. */
  removeAllOldInRange: (userId: Id, start: ConfigType, end: ConfigType): Steps => [
    {
      sql: `
        DELETE FROM caseHeaders
        WHERE userId = ? AND CAST(timestamp AS INTEGER) BETWEEN ? AND ? AND NOT (${unsent.caseHeaders})`,
      values: [userId, dayjs(start).startOf('day').valueOf(), dayjs(end).endOf('day').valueOf()],
    },
  ],
});

async function selectIds(condition: string, values: readonly SqlValue[]): Promise<number[]> {
  const sql = `SELECT id FROM caseHeaders WHERE ${condition}`;
  return (await executeReader<{ id: number }>('customer', sql, values)).map(({ id }) => id);
}

export const caseHeaders = {
  ...changes,
  selectFilter,
  selectForSOF,

  /** All headers of the user, or the one of this case. */
  select(userId: Id, caseId?: Id | null): Promise<CaseHeader[]> {
    // Of two columns with the same name the last one counts.
    const sql = `
      SELECT *, CAST(timestamp AS INTEGER) AS timestamp FROM caseHeaders
      WHERE userId = ?1 AND (?2 IS NULL OR id = ?2)`;
    return executeReader('customer', sql, [userId, Number(caseId) || null]);
  },

  /**
   * The greatest id below those of the server, of any user; nothing when there is none. A new case gets its number
   * from `nextLocalId`, which also knows what to do when the greatest is taken.
   */
  async selectLastUnsavedId(): Promise<number | null> {
    const sql = 'SELECT max(id) AS id FROM caseHeaders WHERE id < ?';
    const [row] = await executeReader<{ id: number | null }>('customer', sql, [upperBorderId]);
    return row?.id ?? null;
  },

  /**
   * The user's cases from the minute `start` to the minute `end`, or all when one is missing. In the default range
   * they are those between the first and the last case that is on the device in full.
   */
  selectOnlyId(userId: Id, start: ConfigType, end: ConfigType, isDefaultRange: boolean): Promise<number[]> {
    if (isDefaultRange) {
      const bound = (end: 'min' | 'max') =>
        `(SELECT ${end}(CAST(timestamp AS INTEGER)) FROM caseDetailFull WHERE userId = ?1)`;
      const inRange = `CAST(timestamp AS INTEGER) BETWEEN ${bound('min')} AND ${bound('max')}`;
      return selectIds(`userId = ?1 AND ${inRange}`, [userId]);
    }
    if (!start || !end) return selectIds('userId = ?', [userId]);
    const bounds = [start, end].map((bound) => dayjs(bound).startOf('minute').valueOf());
    return selectIds('userId = ? AND CAST(timestamp AS INTEGER) BETWEEN ? AND ?', [userId, ...bounds]);
  },

  /** The user's cases from `start` up to, but not at, `end`. */
  selectCaseIdsInRange(start: ConfigType, end: ConfigType, userId: Id): Promise<number[]> {
    const condition = 'userId = ? AND CAST(timestamp AS INTEGER) >= ? AND CAST(timestamp AS INTEGER) < ?';
    return selectIds(condition, [userId, dayjs(start).valueOf(), dayjs(end).valueOf()]);
  },

  /** Cases whose full record is to be downloaded. */
  selectForUpdateDetail: (userId: Id) => selectIds('userId = ? AND updateDetail = 1', [userId]),

  selectForUsageStatus: (userId: Id, caseId: Id) => selectColumn('usageStatus', userId, caseId),
  selectModifiedDate: (userId: Id, caseId: Id) => selectColumn('modifiedDate', userId, caseId),
  selectNoSave: (userId: Id, caseId: Id) => selectColumn('noSave', userId, caseId),

  async selectNoSaveUsage(userId: Id, caseId: Id): Promise<boolean> {
    return (await selectColumn('noSave', userId, caseId)) === '*';
  },

  async selectImageCount(userId: Id, caseId: Id): Promise<number> {
    const count = await selectColumn('imageCount', userId, caseId);
    if (count === undefined) throw new Error(`Case ${caseId} is not on this device.`);
    return count;
  },

  async selectSalesRepIds(userId: Id): Promise<number[]> {
    const sql = `
      SELECT DISTINCT salesRepID FROM caseHeaders
      WHERE userId = ? AND salesRepID NOT IN ('', 0)`;
    const rows = await executeReader<{ salesRepID: number }>('customer', sql, [userId]);
    return rows.map(({ salesRepID }) => salesRepID);
  },

  selectHospitalID: (userId: Id, caseId: Id) => selectColumnOfAnyUser('hospitalID', userId, caseId),

  count: (userId: Id) => countRows('caseHeaders', userId),
};
