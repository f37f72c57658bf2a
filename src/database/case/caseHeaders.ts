/**
 * The header rows of the cases, which the case list shows. Two columns control the sync: `noSave` is "*" if the case
 * has changes that the server has not accepted, and `updateDetail` is 1 if the full case must be downloaded.
 */
import type { ConfigType } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import type { Preferences } from '../session/setUp.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { removedUsage } from '../usage/removedUsage.ts';
import { type HeaderValues, insertDownloadedHeaders, insertHeader } from './caseHeaderRows.ts';
import { selectFilter } from './caseList.ts';
import type { CaseColumns, CaseHeader } from './caseRecords.ts';
import { type ColumnValues, caseRow } from './caseRow.ts';
import { keepOwnRow } from './fullCaseRows.ts';
import { keptCases } from './keptCases.ts';
import { unsentFields } from './unsentFields.ts';

type Columns = ColumnValues<CaseHeader>;

const { change, changeOwn, selectColumn } = caseRow<CaseHeader>('caseHeaders');

const changes = tableChanges({
  insert: (userId: Id, record: HeaderValues): Steps => [insertHeader(userId, record)],

  /** Stores header rows from the server. Cases with the mark "*" are not changed. */
  saveMultiple: (userId: Id, records: readonly HeaderValues[] | null | undefined): Steps => [
    insertDownloadedHeaders(userId, records),
  ],

  /** Columns that exist only in `caseDetailFull` are ignored. */
  update: (userId: Id, caseId: Id, columns: CaseColumns): Steps => changeOwn(userId, caseId, columns),

  /**
   * Sets or removes the mark "*" of the case `caseId`. `_formerId` is not used. If the case to mark is not on the
   * device, the whole transaction fails. Otherwise the changes would be stored without a mark, and never be sent.
   */
  updateNoSave: (userId: Id, _formerId: Id, caseId: Id, noSave: '*' | ''): Steps => [
    ...(noSave
      ? [...keepOwnRow(userId, caseId), ...unsentFields.steps.begin(userId, caseId)]
      : [
          ...unsentFields.steps.removeByCaseId(userId, caseId),
          ...keptCases.steps.remove(userId, caseId),
          ...removedUsage.steps.removeByCaseId(userId, caseId),
        ]),
    ...change(userId, caseId, { noSave, updateDetail: 0 }).map((step) =>
      noSave ? { ...step, missing: `Case ${caseId} is not on this device.` } : step,
    ),
  ],

  /**
   * Called after `fields` were changed on the server and on the device, for example by the Open PO Report. If the case
   * is still marked as unsent, records that these fields must be sent, because a running send may contain the old
   * values.
   */
  keepNoSave: (userId: Id, caseId: Id, ...fields: readonly string[]): Steps => [
    ...unsentFields.steps.addToMarked(userId, caseId, fields),
    {
      sql: "UPDATE caseHeaders SET updateDetail = 0 WHERE userId = ? AND id = ? AND noSave IS '*'",
      values: [userId, caseId],
    },
  ],

  changeUpdateDetail: (userId: Id, caseId: Id, updateDetail: 0 | 1): Steps =>
    change(userId, caseId, { updateDetail }),

  updateUsageStatus: (userId: Id, caseId: Id, usageStatus: number): Steps =>
    change(userId, caseId, { usageStatus }),

  updateUsageTimestamp: (userId: Id, caseId: Id, usageTimestamp: string | null): Steps =>
    change(userId, caseId, { usageTimestamp }),

  updateImageCount: (userId: Id, caseId: Id, imageCount: number): Steps =>
    change(userId, caseId, { imageCount }),

  updateCaseHeaderStatus: (userId: Id, caseId: Id): Steps =>
    change(userId, caseId, { caseStatusID: CASE_STATUS_CODE.NEW }),

  /** Replaces the national provider id of a physician with the id that the server has assigned. */
  updatePhysicianId: (userId: Id, physicianId: Id, providerId: Id): Steps => [
    {
      sql: 'UPDATE caseHeaders SET physicianID = ? WHERE userId = ? AND physicianID = ?',
      values: [physicianId, userId, providerId],
    },
  ],

  updateCustom: (userId: Id, caseId: Id, columns: Columns): Steps => change(userId, caseId, columns),
});

export const caseHeaders = {
  ...changes,
  selectFilter,

  select(userId: Id, caseId?: Id | null): Promise<CaseHeader[]> {
    // Selects `timestamp` twice, as text and as number. The record contains the number.
    const sql = `
      SELECT *, CAST(timestamp AS INTEGER) AS timestamp FROM caseHeaders
      WHERE userId = ?1 AND (?2 IS NULL OR id = ?2)`;
    return executeReader('customer', sql, [userId, Number(caseId) || null]);
  },

  /** Returns the ids of the cases with a surgery from `start` to `end`. */
  async selectOnlyId(userId: Id, start: ConfigType, end: ConfigType): Promise<number[]> {
    const sql = `
      SELECT id FROM caseHeaders WHERE userId = ? AND procDateTime BETWEEN ? AND ?`;
    const rows = await executeReader<{ id: number }>('customer', sql, [
      userId,
      packDate(start),
      packDate(end),
    ]);
    return rows.map(({ id }) => id);
  },

  /**
   * Returns the ids of the stored cases from `start` to `end` that belong to `scope`. For example, the scope 'mine'
   * contains the cases of `salesRepId`. The server's lists use the same scopes.
   */
  async selectInScope(
    userId: Id,
    scope: Preferences['caseDownloads'],
    salesRepId: Id,
    start: ConfigType,
    end: ConfigType,
  ): Promise<number[]> {
    const sql = `
      SELECT h.id FROM caseHeaders h LEFT JOIN caseDetailFull f ON f.userId = h.userId AND f.id = h.id
      WHERE h.userId = ?1 AND h.procDateTime BETWEEN ?2 AND ?3 AND CASE ?4
        WHEN 'mine' THEN h.salesRepID = ?5
        WHEN 'coverageRep' THEN f.coverageRepId = ?1
        WHEN 'both' THEN h.salesRepID = ?1 OR f.coverageRepId = ?1
        ELSE h.salesRepID IN (SELECT salesRepID FROM salesReps WHERE userId = ?1)
          OR NOT EXISTS (SELECT 1 FROM salesReps WHERE userId = ?1) END`;
    const values = [userId, packDate(start), packDate(end), scope, salesRepId];
    return (await executeReader<{ id: number }>('customer', sql, values)).map(({ id }) => id);
  },

  async selectNoSaveUsage(userId: Id, caseId: Id): Promise<boolean> {
    return (await selectColumn('noSave', userId, caseId)) === '*';
  },

  async selectImageCount(userId: Id, caseId: Id): Promise<number> {
    const count = await selectColumn('imageCount', userId, caseId);
    if (count === undefined) throw new Error(`Case ${caseId} is not on this device.`);
    return count;
  },
};
