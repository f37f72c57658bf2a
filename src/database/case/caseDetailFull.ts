/** Everything that the device keeps of a case beyond its header: one row for each user who holds the case. */
import type { ConfigType } from 'dayjs';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { executeReader, type SqlValue } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { unsent } from '../unsentCases.ts';
import { select, selectForSync, selectUnConfirmed } from './caseDetails.ts';
import { caseHeaders } from './caseHeaders.ts';
import { type CaseValues, type FullCase, surgeryTimestamp } from './caseRecords.ts';
import { type ColumnValues, caseRow } from './caseRow.ts';
import { keepOwnRow } from './fullCaseRows.ts';
import { goingCases, isOutside, outsideDays, type SparedDays } from './purgeWindow.ts';

export type FullCaseValues = CaseValues<FullCase>;

const { change, selectColumn, selectColumnOfAnyUser } = caseRow<FullCase>('caseDetailFull');

/** The row's own `noSave` is always empty; the header has the mark. */
const storedColumns = columnNames('caseDetailFull').filter(
  (column) => column !== 'userId' && column !== 'noSave',
) as (keyof FullCaseValues)[];

/** In whole seconds. */
const lastModifiedTimeStamp = () => Math.floor(Date.now() / 1000) * 1000;

function replaceRow(userId: Id, record: FullCaseValues): Steps {
  const timestamp = surgeryTimestamp(record.procDateTime);
  const row = { ...record, timestamp, lastModifiedTimeStamp: lastModifiedTimeStamp() };
  return [replaceRows('caseDetailFull', { userId }, storedColumns, [row])];
}

/** A reconciled case for which something is still to come counts as new. */
function isOpenAgain({ caseStatusID, assignedProdSystems, assignedKits }: FullCaseValues): boolean {
  if (Number(caseStatusID) !== CASE_STATUS_CODE.RECONCILED) return false;
  return Boolean(assignedProdSystems) || String(assignedKits ?? '').includes('TEMP-');
}

/** What the case's own page can change, beside the surgery time. */
const editedColumns = [
  'caseStatusID',
  'salesRepID',
  'hospitalID',
  'physicianID',
  'procTypeID',
  'assignedProdSystems',
  'patient',
  'dob',
  'sex',
  'ageOfPatient',
  'po',
  'notes',
  'freight',
  'totalPrice',
  'caseCanceledCode',
  'coverageRepId',
  'isRevisionSurgery',
  'manufacturerRevisionId',
  'manufacturerCaseNamedValue',
  'branchId',
  'hospitalName',
  'physicianName',
  'procedureName',
  'productSystems',
  'branchName',
] as const satisfies readonly (keyof FullCase)[];

type EditedCase = Readonly<Record<(typeof editedColumns)[number] | 'procDateTime', SqlValue>>;

const surgeryTime = (procDateTime: SqlValue): ColumnValues<FullCase> => ({
  procDateTime,
  timestamp: surgeryTimestamp(procDateTime),
});

const changes = tableChanges({
  /**
   * For a case from the server. Its header then counts as up to date, so in a transaction this comes after the
   * steps that write the header.
   */
  save(userId: Id, record: FullCaseValues): Steps {
    const isOpen = isOpenAgain(record);
    const stored = isOpen ? { ...record, caseStatusID: CASE_STATUS_CODE.NEW } : record;
    return [
      ...replaceRow(userId, stored),
      ...(isOpen ? caseHeaders.steps.updateCaseHeaderStatus(userId, record.id) : []),
      ...caseHeaders.steps.changeUpdateDetail(userId, record.id, 0),
    ];
  },

  /** For a case made on the device. */
  insert: (userId: Id, record: FullCaseValues): Steps =>
    replaceRow(userId, { ...record, isConfirmed: String(record.isConfirmed) !== 'false' }),

  updateById(userId: Id, caseId: Id, record: EditedCase): Steps {
    const edited = Object.fromEntries(editedColumns.map((column) => [column, record[column]]));
    return [
      ...keepOwnRow(userId, caseId),
      ...change(userId, caseId, { ...edited, ...surgeryTime(record.procDateTime) }),
      // A copy of another user's row has no time, and gets none by an edit of some columns.
      {
        sql: `
          UPDATE caseDetailFull SET lastModifiedTimeStamp = ?
          WHERE userId = ? AND id = ? AND lastModifiedTimeStamp IS NOT NULL`,
        values: [lastModifiedTimeStamp(), userId, caseId],
      },
    ];
  },

  updateUsageStatus: (userId: Id, caseId: Id, usageStatus: number): Steps =>
    change(userId, caseId, { usageStatus }),

  /** Prices were sent: usage and prices are locked. */
  updateCaseUsageStatus: (userId: Id, caseId: Id): Steps => change(userId, caseId, { usageStatus: 3 }),

  updateUsageTimestamp: (userId: Id, caseId: Id, usageTimestamp: string | null): Steps =>
    change(userId, caseId, { usageTimestamp }),

  updateErrorCode: (userId: Id, caseId: Id, errorCode: Id): Steps => change(userId, caseId, { errorCode }),

  updateTotalPrice: (userId: Id, caseId: Id, totalPrice: number): Steps =>
    change(userId, caseId, { totalPrice }),

  updateSurgeryDateTime: (userId: Id, caseId: Id, procDateTime: string): Steps =>
    change(userId, caseId, surgeryTime(procDateTime)),

  updateIsConfirmed: (userId: Id, caseId: Id, isConfirmed: 0 | 1): Steps =>
    change(userId, caseId, { isConfirmed }),

  updatePhysicianPreferenceId: (userId: Id, caseId: Id, physicianPreferenceId: Id | null): Steps =>
    change(userId, caseId, { physicianPreferenceId }),

  updatePO: (userId: Id, caseId: Id, po: string): Steps => change(userId, caseId, { po }),

  updateCasePOs: (po: string, userId: Id, caseId: Id): Steps => change(userId, caseId, { po }),

  /**
   * Puts `entry` in the place of `oldEntry`, both as company id, "||" and PO. The quotes around the list's entries
   * keep an id from being found at the end of a longer one.
   */
  updatePOByOrder: (userId: Id, caseId: Id, entry: string, oldEntry: string): Steps => [
    {
      sql: `
        UPDATE caseDetailFull SET po = CASE po WHEN ?1 THEN ?2 ELSE replace(po, ?3, ?4) END
        WHERE userId = ?5 AND id = ?6`,
      values: [oldEntry, entry, JSON.stringify(oldEntry), JSON.stringify(entry), userId, caseId],
    },
  ],

  /** For a physician who was entered by the national provider id and is now known to the server. */
  updatePhysicianId: (userId: Id, physicianId: Id, providerId: Id): Steps => [
    {
      sql: 'UPDATE caseDetailFull SET physicianID = ? WHERE userId = ? AND physicianID = ?',
      values: [physicianId, userId, providerId],
    },
  ],

  updateCaseAdditionalMetaData: (
    userId: Id,
    caseId: Id,
    isRevisionSurgery: 0 | 1 | null,
    manufacturerRevisionId: SqlValue,
    manufacturerCaseNamedValue: SqlValue,
  ): Steps =>
    change(userId, caseId, { isRevisionSurgery, manufacturerRevisionId, manufacturerCaseNamedValue }),

  // Every removal leaves out the cases that the server does not have in full.

  remove: (userId: Id): Steps => [
    {
      sql: `DELETE FROM caseDetailFull WHERE userId = ? AND NOT (${unsent.caseDetailFull})`,
      values: [userId],
    },
  ],

  removeById: (userId: Id, caseId: Id): Steps => [
    {
      sql: `DELETE FROM caseDetailFull WHERE userId = ? AND id = ? AND NOT (${unsent.caseDetailFull})`,
      values: [userId, caseId],
    },
  ],

  /** See `purgeCases`. A row without a header goes by its own surgery time. */
  removeOld: (userId: Id, lower: ConfigType, upper: ConfigType, spared?: SparedDays): Steps => [
    {
      sql: `
        DELETE FROM caseDetailFull
        WHERE userId = ?1 AND NOT (${unsent.caseDetailFull}) AND (
          id IN (${goingCases})
          OR ${isOutside} AND id NOT IN (SELECT id FROM caseHeaders WHERE userId = ?1))`,
      values: outsideDays(userId, lower, upper, spared),
    },
  ],
});

export const caseDetailFull = {
  ...changes,
  select,
  selectUnConfirmed,
  selectForSync,

  /** The user's full rows, with or without a header. */
  selectOnlyCaseDetails(userId: Id): Promise<FullCase[]> {
    // Of two columns with the same name the last one counts.
    const sql = 'SELECT *, CAST(timestamp AS INTEGER) AS timestamp FROM caseDetailFull WHERE userId = ?';
    return executeReader('customer', sql, [userId]);
  },

  /** Surgery times of the user's first and last case, 0 when there is none. */
  async selectMinAndMaxDates(userId: Id): Promise<{ Min: number; Max: number }> {
    const sql = `
      SELECT
        ifnull(min(CAST(timestamp AS INTEGER)), 0) AS Min,
        ifnull(max(CAST(timestamp AS INTEGER)), 0) AS Max
      FROM caseDetailFull WHERE userId = ?`;
    const [dates] = await executeReader<{ Min: number; Max: number }>('customer', sql, [userId]);
    return dates ?? { Min: 0, Max: 0 };
  },

  selectLastModifiedTimeStamp: (userId: Id, caseId: Id) =>
    selectColumn('lastModifiedTimeStamp', userId, caseId),
  selectProSysForCase: (userId: Id, caseId: Id) => selectColumn('assignedProdSystems', userId, caseId),
  selectCasePOs: (userId: Id, caseId: Id) => selectColumn('po', userId, caseId),

  async selectCaseIfExistInFullDetail(userId: Id, caseId: Id): Promise<boolean> {
    return (await selectColumn('id', userId, caseId)) !== undefined;
  },

  async checkIfCaseWithTempKits(userId: Id, caseId: Id): Promise<boolean> {
    return /TEMP-/i.test((await selectColumn('assignedKits', userId, caseId)) ?? '');
  },

  selectOnlyFreight: (userId: Id, caseId: Id) => selectColumnOfAnyUser('freight', userId, caseId),
};
