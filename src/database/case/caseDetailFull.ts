/** The full rows of the cases, with all details. Each user of the device has a separate row, even for the same case. */
import { CASE_STATUS_CODE, USAGE_STATUS } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';
import { select, selectUnConfirmed } from './caseDetails.ts';
import { caseHeaders } from './caseHeaders.ts';
import { type CaseColumns, type CaseValues, type FullCase, surgeryTimestamp } from './caseRecords.ts';
import { caseRow } from './caseRow.ts';
import { keepOwnRow } from './fullCaseRows.ts';

export type FullCaseValues = CaseValues<FullCase>;

const { change, changeOwn } = caseRow<FullCase>('caseDetailFull');

/** The columns that this file writes. Only `caseSending.ts` writes `noSave`. */
const storedColumns = columnNames('caseDetailFull').filter(
  (column) => column !== 'userId' && column !== 'noSave',
) as (keyof FullCaseValues)[];

/** In milliseconds, rounded down to a whole second. */
const lastModifiedTimeStamp = () => Math.floor(Date.now() / 1000) * 1000;

function replaceRow(userId: Id, record: FullCaseValues): Steps {
  const timestamp = surgeryTimestamp(record.procDateTime);
  const row = { ...record, timestamp, lastModifiedTimeStamp: lastModifiedTimeStamp() };
  return [replaceRows('caseDetailFull', { userId }, storedColumns, [row])];
}

/**
 * Returns the status to store. A reconciled case is stored as new while it still requests product systems, or has a
 * temporary kit such as "TEMP-12".
 */
export function storedStatus({ caseStatusID, assignedProdSystems, assignedKits }: CaseColumns): SqlValue {
  const isAwaited = Boolean(assignedProdSystems) || String(assignedKits ?? '').includes('TEMP-');
  return isAwaited && Number(caseStatusID) === CASE_STATUS_CODE.RECONCILED
    ? CASE_STATUS_CODE.NEW
    : caseStatusID;
}

const changes = tableChanges({
  /**
   * Stores a case from the server. Must run after the steps that write the header row, because this also clears the
   * download flag (`updateDetail`) in the header row.
   */
  save(userId: Id, record: FullCaseValues): Steps {
    const caseStatusID = storedStatus(record);
    return [
      ...replaceRow(userId, { ...record, caseStatusID }),
      ...(caseStatusID !== record.caseStatusID
        ? caseHeaders.steps.updateCaseHeaderStatus(userId, record.id)
        : []),
      ...caseHeaders.steps.changeUpdateDetail(userId, record.id, 0),
    ];
  },

  /** Stores a new case that was created on this device. */
  insert: (userId: Id, record: FullCaseValues): Steps =>
    replaceRow(userId, { ...record, isConfirmed: String(record.isConfirmed) !== 'false' }),

  /** Columns that exist only in `caseHeaders` are ignored. */
  updateById(userId: Id, caseId: Id, columns: CaseColumns): Steps {
    return [
      ...keepOwnRow(userId, caseId),
      ...changeOwn(userId, caseId, columns),
      // A row that was copied from another user has no time stamp, so that the full case is downloaded later.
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

  /** Locks the usage and its prices, after the prices were sent. */
  updateCaseUsageStatus: (userId: Id, caseId: Id): Steps =>
    change(userId, caseId, { usageStatus: USAGE_STATUS.PRICES_LOCKED }),

  updateTotalPrice: (userId: Id, caseId: Id, totalPrice: number): Steps =>
    change(userId, caseId, { totalPrice }),

  updateUsageTimestamp: (userId: Id, caseId: Id, usageTimestamp: string | null): Steps =>
    change(userId, caseId, { usageTimestamp }),

  updateErrorCode: (userId: Id, caseId: Id, errorCode: Id): Steps => change(userId, caseId, { errorCode }),

  updateIsConfirmed: (userId: Id, caseId: Id, isConfirmed: 0 | 1): Steps =>
    change(userId, caseId, { isConfirmed }),

  updatePO: (userId: Id, caseId: Id, po: string): Steps => change(userId, caseId, { po }),

  /** Replaces the PO of one company. `entry` is the packed PO, for example `"9||A1"`. */
  updatePOByOrder: (userId: Id, caseId: Id, companyId: string, entry: string): Steps => [
    {
      sql: `
        UPDATE caseDetailFull SET po = (
          SELECT group_concat(iif(value LIKE ?1 || '||%', ?2, json_quote(value)), ',' ORDER BY key)
          FROM json_each('[' || po || ']'))
        WHERE userId = ?3 AND id = ?4 AND po LIKE '%"' || ?1 || '||%'`,
      values: [companyId, entry, userId, caseId],
    },
  ],

  updatePhysicianPreferenceId: (userId: Id, caseId: Id, physicianPreferenceId: Id | null): Steps =>
    change(userId, caseId, { physicianPreferenceId }),

  /** Replaces the national provider id of a physician with the id that the server has assigned. */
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
});

export const caseDetailFull = {
  ...changes,
  select,
  selectUnConfirmed,
};
