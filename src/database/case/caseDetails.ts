/** Reads cases for screens and uploads. The header row and the full row are combined into one record. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import {
  type CaseDetail,
  type CaseHeader,
  type FullCase,
  reportNumbers,
  reportTexts,
} from './caseRecords.ts';
import { joinFullRow } from './fullCaseRows.ts';

const fromHeader = [
  'userId',
  ...reportTexts,
  ...reportNumbers,
  'caseStatusID',
  'dob',
  'errorCode',
  'freight',
  'hospitalID',
  'id',
  'notes',
  'patient',
  'physicianID',
  'procDateTime',
  'procTypeID',
  'salesRepID',
  'sex',
  'survey',
];
/**
 * The columns that are read from the full row. `usageTimestamp` is one of them, because the time stamp in the header
 * row may be newer than the stored usage.
 */
const fromFullRow = columnNames('caseDetailFull').filter(
  (column) =>
    !['userId', 'timestamp', 'noSave', 'isConfirmed', 'lastModifiedTimeStamp', ...fromHeader].includes(
      column,
    ),
);
const columns = [
  ...fromHeader.map((column) => `h.${column}`),
  'CAST(h.timestamp AS INTEGER) AS timestamp',
  ...fromFullRow.map((column) => `f.${column}`),
].join(', ');

/** Returns null if the case is not on the device, or was stored only for a kit check. */
export async function select(userId: Id, caseId: Id): Promise<CaseDetail | null> {
  const sql = `
    SELECT ${columns} FROM caseHeaders h ${joinFullRow}
    WHERE h.userId = ? AND h.id = ? AND f.isConfirmed = 1`;
  const [record] = await executeReader<CaseDetail>('customer', sql, [userId, caseId]);
  return record ?? null;
}

export type UnconfirmedCase = CaseDetail & Pick<CaseHeader, 'noSave'> & Pick<FullCase, 'isConfirmed'>;

/** Returns the case even if it was stored only for a kit check. */
export async function selectUnConfirmed(userId: Id, caseId: Id): Promise<UnconfirmedCase | null> {
  const sql = `
    SELECT ${columns}, h.noSave, f.isConfirmed FROM caseHeaders h ${joinFullRow}
    WHERE h.userId = ? AND h.id = ?`;
  const [record] = await executeReader<UnconfirmedCase>('customer', sql, [userId, caseId]);
  return record ?? null;
}
