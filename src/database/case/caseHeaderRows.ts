/** Writes whole rows to `caseHeaders`, and fills in default values for missing fields. */
import { packDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { BulkStatement } from '../commands.ts';
import { columnNames } from '../schema/tables.ts';
import { replaceRows } from '../steps.ts';
import {
  type CaseHeader,
  type CaseValues,
  reportNumbers,
  reportTexts,
  surgeryTimestamp,
} from './caseRecords.ts';

export type HeaderValues = CaseValues<CaseHeader>;

const textsOrEmpty = [
  ...reportTexts,
  'manufacturerCaseNamedValue',
  'modifiedDate',
  'noSave',
  'sex',
  'usageTimestamp',
] as const;
const numbersOrZero = [
  ...reportNumbers,
  'errorCode',
  'manufacturerRevisionId',
  'survey',
  'updateDetail',
  'usageStatus',
] as const;

/** All columns except `imageCount`, the number of photos, which is reset to 0 when a row is replaced. */
const insertedColumns = columnNames('caseHeaders').filter(
  (column) => column !== 'userId' && column !== 'imageCount',
) as (keyof HeaderValues)[];

export function insertHeader(userId: Id, record: HeaderValues): BulkStatement {
  const row: HeaderValues = {
    ...record,
    ...Object.fromEntries(textsOrEmpty.map((column) => [column, record[column] || ''])),
    ...Object.fromEntries(numbersOrZero.map((column) => [column, record[column] || 0])),
    dob: '',
    timestamp: surgeryTimestamp(record.procDateTime) ?? 0,
  };
  return replaceRows('caseHeaders', { userId }, insertedColumns, [row]);
}

const downloadedColumns = [
  'id',
  ...reportTexts,
  ...reportNumbers,
  'caseStatusID',
  'errorCode',
  'freight',
  'hospitalID',
  'patient',
  'physicianID',
  'procDateTime',
  'procTypeID',
  'salesRepID',
  'sex',
  'survey',
  'usageStatus',
  'usageTimestamp',
  'branchId',
  'updateDetail',
  'timestamp',
  'modifiedDate',
  'noSave',
] as const satisfies readonly (keyof HeaderValues)[];

/** Stores a header row from the server, unless the case has unsent changes on this device. */
const insertUnlessChanged = `
  INSERT OR REPLACE INTO caseHeaders (userId, ${downloadedColumns.join(', ')})
  SELECT ${['userId', ...downloadedColumns].map((_, index) => `?${index + 1}`).join(', ')}
  WHERE NOT EXISTS (SELECT 1 FROM caseHeaders WHERE userId = ?1 AND id = ?2 AND noSave IS '*')`;

export function insertDownloadedHeaders(
  userId: Id,
  records: readonly HeaderValues[] | null | undefined,
): BulkStatement {
  const now = packDate(new Date());
  const data = records?.map((record) => ({
    ...record,
    timestamp: surgeryTimestamp(record.procDateTime) ?? 0,
    modifiedDate: record.modifiedDate || now,
    noSave: '',
  }));
  return { sql: insertUnlessChanged, data, params: [userId], properties: downloadedColumns };
}
