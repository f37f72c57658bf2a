/** Everything that the device keeps of a case beyond its header: one row for each user who holds the case. */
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

/** The status under which the device keeps a case: a reconciled one for which something is still to come counts as new. */
export function storedStatus({ caseStatusID, assignedProdSystems, assignedKits }: CaseColumns): SqlValue {
  const isAwaited = Boolean(assignedProdSystems) || String(assignedKits ?? '').includes('TEMP-');
  return isAwaited && Number(caseStatusID) === CASE_STATUS_CODE.RECONCILED
    ? CASE_STATUS_CODE.NEW
    : caseStatusID;
}

const changes = tableChanges({
  /**
   * For a case from the server. Its header then counts as up to date, so in a transaction this comes after the
   * steps that write the header.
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

  /** For a case made on the device. */
  insert: (userId: Id, record: FullCaseValues): Steps =>
    replaceRow(userId, { ...record, isConfirmed: String(record.isConfirmed) !== 'false' }),

  /** Changes those of the columns that the table has. */
  updateById(userId: Id, caseId: Id, columns: CaseColumns): Steps {
    return [
      ...keepOwnRow(userId, caseId),
      ...changeOwn(userId, caseId, columns),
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

  /**
   * Puts the new entry in the place of the one that the company has in the case's list of POs. There may be a PO in it
   * that the server does not have.
   */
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
});

export const caseDetailFull = {
  ...changes,
  select,
  selectUnConfirmed,
};
