/**
 * The cases as the case list shows them, and the marks by which they are kept in step with the server: `noSave`
 * "*" for a case with changes that the server has not accepted, `updateDetail` 1 for one whose full record is to be
 * downloaded.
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
  /** Replaces the whole row. */
  insert: (userId: Id, record: HeaderValues): Steps => [insertHeader(userId, record)],

  /** For headers from the server: a case that is marked "*" keeps its row. */
  saveMultiple: (userId: Id, records: readonly HeaderValues[] | null | undefined): Steps => [
    insertDownloadedHeaders(userId, records),
  ],

  /** Changes those of the columns that the table has. */
  update: (userId: Id, caseId: Id, columns: CaseColumns): Steps => changeOwn(userId, caseId, columns),

  /**
   * Marks the case of the third value; a case that has just got its server id is already found under that. Work that
   * cannot be marked would never be sent, so it is not stored either.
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
   * After a change of these fields that the server has already. A case that waits to be sent, or is on its way without
   * them, is sent with them.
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

  /** For a physician who was entered by the national provider id and is now known to the server. */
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

  /** All headers of the user, or the one of this case. */
  select(userId: Id, caseId?: Id | null): Promise<CaseHeader[]> {
    // Of two columns with the same name the last one counts.
    const sql = `
      SELECT *, CAST(timestamp AS INTEGER) AS timestamp FROM caseHeaders
      WHERE userId = ?1 AND (?2 IS NULL OR id = ?2)`;
    return executeReader('customer', sql, [userId, Number(caseId) || null]);
  },

  /** The user's cases from the minute `start` to the minute `end`. */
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

  /** The user's cases of the same minute, which is packed. */
  async selectAtTime(userId: Id, procDateTime: string | null): Promise<number[]> {
    const sql = 'SELECT id FROM caseHeaders WHERE userId = ? AND procDateTime IS ?';
    const rows = await executeReader<{ id: number }>('customer', sql, [userId, procDateTime]);
    return rows.map(({ id }) => id);
  },

  /** Of these, the cases that the server's list of that scope would hold. */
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
