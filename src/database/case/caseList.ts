/** Reads the rows of the case list, filtered by view, search text and days. */
import type { ConfigType } from 'dayjs';
import { packDate } from '../../core/dates.ts';
import { USAGE_STATUS } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { searchText } from '../../core/searchText.ts';
import { executeReader } from '../commands.ts';
import { holds } from '../searchCondition.ts';
import type { SortKey } from './caseViewSort.ts';
import { joinFullRow } from './fullCaseRows.ts';

export interface ListedCase {
  readonly id: number;
  readonly patient: string | null;
  readonly physicianID: Id | null;
  /** The surgery time, packed as "2024||01||31||08||30". */
  readonly procDateTime: string | null;
  readonly caseStatusID: number | null;
  /** "*" while the case has changes that the server has not accepted. */
  readonly noSave: string | null;
  /** 0: no usage, 1: usage recorded, 2: used items reordered, 3: prices sent. */
  readonly usageStatus: number | null;
  readonly po: string | null;
  readonly manufacturerCaseNamedValue: string | null;
  readonly hospitalName: string | null;
  readonly physicianName: string | null;
  /** The name of the procedure, or null if the procedure is no longer in use. */
  readonly procedure: string | null;
  readonly branchName: string | null;
}

/** Returns a subquery with one name for each id. A table can contain the same id once for each branch. */
const names = (table: string, name: string, more = '') =>
  `(SELECT id, min(${name}) AS name ${more} FROM ${table} WHERE userId = ?1 GROUP BY id)`;

const inUse = ', max(CASE active WHEN 1 THEN name END) AS nameInUse';

/**
 * The usage status of the case. For an unsent case, the units on the device decide whether there is any usage, because
 * the server may not have these units yet. Once used items are reordered, the usage is locked, and the server's status
 * is right.
 */
const usageStatus = `
  CASE WHEN h.noSave = '*' AND ifnull(f.usageStatus, 0) < ${USAGE_STATUS.REORDERED}
    THEN EXISTS (SELECT 1 FROM usage WHERE userId = h.userId AND caseId = h.id)
    ELSE f.usageStatus END AS usageStatus`;

/** Leaves out cases without a header row, because the user cannot open them. */
const query = `
  SELECT h.id, h.patient, h.physicianID, h.procDateTime, h.caseStatusID, h.noSave, ${usageStatus}, f.po,
    f.manufacturerCaseNamedValue, f.hospitalName, f.physicianName, procedure.nameInUse AS procedure, f.branchName
  FROM caseHeaders h ${joinFullRow}
    LEFT JOIN ${names('hospitals', 'name')} hospital ON hospital.id = h.hospitalID
    LEFT JOIN ${names('physicians', 'fullName')} physician ON physician.id = h.physicianID
    LEFT JOIN ${names('procedures', 'name', inUse)} procedure ON procedure.id = h.procTypeID
  WHERE h.userId = ?1 AND f.isConfirmed = 1
    AND (?5 IS NULL OR h.procDateTime BETWEEN ?5 AND ?6)
    AND CASE ?3 WHEN 'scheduled' THEN f.coverageRepId = ?1 ELSE
      (?3 = 'all' OR h.salesRepID = ?3) AND (${[
        'h.id',
        'hospital.name',
        'physician.name',
        'procedure.name',
        'h.patient',
        'f.manufacturerCaseNamedValue',
      ]
        .map((column) => holds(column, '?4'))
        .join(' OR ')})
      END
  ORDER BY CASE ?2
      WHEN 'H_name' THEN hospital.name
      WHEN 'C_patient' THEN h.patient
      WHEN 'P_fullName' THEN physician.name
      WHEN 'PR_name' THEN procedure.name
    END, h.procDateTime, h.id`;

/**
 * `viewBy`: "all", "scheduled" for cases that the user attends for a colleague, or the id of a sales representative.
 * The search text `filter` does not apply to "scheduled". Without dates, the cases of all days are returned.
 */
export function selectFilter(
  userId: Id,
  sortBy: SortKey,
  viewBy: string,
  filter: string,
  startDate?: ConfigType,
  endDate?: ConfigType,
): Promise<ListedCase[]> {
  const days = startDate && endDate ? [packDate(startDate), packDate(endDate)] : [null, null];
  return executeReader('customer', query, [userId, sortBy, viewBy, searchText(filter), ...days]);
}
