/**
 * The signatures that confirm a case's usage: the sales representative's and that of the customer's person. Each
 * has the signer's name, the strokes as drawn on this device, and the picture's address once the server has it.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';

type Text = string | null;

export interface CaseSignatures {
  readonly userId: number;
  readonly caseId: number;
  readonly salesRepSignatureName: Text;
  readonly salesRepSignatureData: Text;
  readonly salesRepSignatureUrl: Text;
  readonly accountSignatureName: Text;
  readonly accountSignatureData: Text;
  readonly accountSignatureUrl: Text;
}

type Signer = 'salesRep' | 'account';

/** Fails when the case already has a row. */
const insertSignature =
  (signer: Signer) =>
  (userId: Id, caseId: Id, name: Text, strokes: Text): Steps => [
    {
      sql: `
      INSERT INTO caseSignatures (userId, caseId, ${signer}SignatureName, ${signer}SignatureData)
      VALUES (?, ?, ?, ?)`,
      values: [userId, caseId, name, strokes],
    },
  ];

const updateSignature =
  (signer: Signer) =>
  (userId: Id, caseId: Id, name: Text, strokes: Text): Steps => [
    {
      sql: `
      UPDATE caseSignatures SET ${signer}SignatureName = ?, ${signer}SignatureData = ?
      WHERE userId = ? AND caseId = ?`,
      values: [name, strokes, userId, caseId],
    },
  ];

const changes = tableChanges({
  insertSalesRepSignature: insertSignature('salesRep'),
  updateSalesRepSignature: updateSignature('salesRep'),
  insertAccountSignature: insertSignature('account'),
  updateAccountSignature: updateSignature('account'),

  /** Takes names and addresses from the server; strokes that were drawn on the device stay. */
  saveSignaturePath: (
    userId: Id,
    caseId: Id,
    accountUrl: Text,
    accountName: Text,
    salesRepUrl: Text,
    salesRepName: Text,
  ): Steps => [
    {
      sql: `
        INSERT INTO caseSignatures (
          userId, caseId, accountSignatureUrl, accountSignatureName, salesRepSignatureUrl, salesRepSignatureName)
        VALUES (?, ?, ?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET
          accountSignatureUrl = excluded.accountSignatureUrl,
          accountSignatureName = excluded.accountSignatureName,
          salesRepSignatureUrl = excluded.salesRepSignatureUrl,
          salesRepSignatureName = excluded.salesRepSignatureName`,
      values: [userId, caseId, accountUrl, accountName, salesRepUrl, salesRepName],
    },
  ],
});

export const caseSignatures = {
  ...changes,

  async select(userId: Id, caseId: Id): Promise<CaseSignatures | null> {
    const sql = 'SELECT * FROM caseSignatures WHERE userId = ? AND caseId = ?';
    const [signatures] = await executeReader<CaseSignatures>('customer', sql, [userId, caseId]);
    return signatures ?? null;
  },
};
