/** Reads cases as screens and uploads use them: header and full row as one record. */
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
/** All else, and the `usageTimestamp`: the header may already have the server's next one, without its usage. */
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

/** Only when the case is confirmed. */
export async function select(userId: Id, caseId: Id): Promise<CaseDetail | null> {
  const sql = `
    SELECT ${columns} FROM caseHeaders h ${joinFullRow}
    WHERE h.userId = ? AND h.id = ? AND f.isConfirmed = 1`;
  const [record] = await executeReader<CaseDetail>('customer', sql, [userId, caseId]);
  return record ?? null;
}

export type UnconfirmedCase = CaseDetail & Pick<CaseHeader, 'noSave'> & Pick<FullCase, 'isConfirmed'>;

/** Whether or not the case is confirmed, and with the header's mark. */
export async function selectUnConfirmed(userId: Id, caseId: Id): Promise<UnconfirmedCase | null> {
  const sql = `
    SELECT ${columns}, h.noSave, f.isConfirmed FROM caseHeaders h ${joinFullRow}
    WHERE h.userId = ? AND h.id = ?`;
  const [record] = await executeReader<UnconfirmedCase>('customer', sql, [userId, caseId]);
  return record ?? null;
}
