/** The data of a case's sales order form, collected from the case and the reference lists. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { joinFullRow } from './fullCaseRows.ts';

export interface SalesOrderForm {
  readonly id: number;
  readonly hospitalName: string;
  readonly procDateTime: string | null;
  readonly physicianName: string;
  readonly procedureName: string | null;
  readonly billToNumber: string | null;
  readonly po: string | null;
  readonly patient: string | null;
  readonly salesRepName: string;
  readonly freight: number | null;
  readonly salesRepSignatureName: string | null;
  readonly salesRepSignatureUrl: string | null;
  readonly accountSignatureName: string | null;
  readonly accountSignatureUrl: string | null;
}

/** Hospital, physician, procedure and representative stand once for each branch; any of these rows has the name. */
const query = `
  SELECT
    h.id, hospitals.name AS hospitalName, h.procDateTime, physicians.fullName AS physicianName,
    procedures.name AS procedureName, hospitals.billToNumber, f.po, h.patient, salesReps.salesRepName, h.freight,
    s.salesRepSignatureName, s.salesRepSignatureUrl, s.accountSignatureName, s.accountSignatureUrl
  FROM caseHeaders h ${joinFullRow}
    JOIN hospitals ON hospitals.id = h.hospitalID
    JOIN physicians ON physicians.id = h.physicianID
    JOIN procedures ON procedures.id = h.procTypeID
    JOIN salesReps ON salesReps.salesRepID = h.salesRepID
    LEFT JOIN caseSignatures s ON s.userId = h.userId AND s.caseId = h.id
  WHERE h.userId = ? AND h.id = ?
  LIMIT 1`;

/** Rejects when the case or one of the names is missing. */
export async function selectForSOF(userId: Id, caseId: Id): Promise<SalesOrderForm> {
  const [form] = await executeReader<SalesOrderForm>('customer', query, [userId, caseId]);
  if (!form) throw new Error(`Case ${caseId} is not complete on this device.`);
  return form;
}
