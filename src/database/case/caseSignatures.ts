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

export const signers = ['account', 'salesRep'] as const;

export type Signer = (typeof signers)[number];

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

const updateUrl = (userId: Id, caseId: Id, signer: Signer, url: Text): Steps => [
  {
    sql: `UPDATE caseSignatures SET ${signer}SignatureUrl = ? WHERE userId = ? AND caseId = ?`,
    values: [url, userId, caseId],
  },
];

/**
 * Whether the strokes drawn on this device are still those of the server's picture. Its address may be the same for all
 * pictures of a case.
 */
const isSameSignature = (signer: Signer) => `
  ${signer}SignatureName IS excluded.${signer}SignatureName
  AND (ifnull(${signer}SignatureUrl, '') = '' OR ${signer}SignatureUrl IS excluded.${signer}SignatureUrl)`;

const takeOver = (signer: Signer) => `
  ${signer}SignatureData = CASE WHEN ${isSameSignature(signer)} THEN ${signer}SignatureData END,
  ${signer}SignatureUrl = excluded.${signer}SignatureUrl,
  ${signer}SignatureName = excluded.${signer}SignatureName`;

const changes = tableChanges({
  insertSalesRepSignature: insertSignature('salesRep'),
  updateSalesRepSignature: updateSignature('salesRep'),
  insertAccountSignature: insertSignature('account'),
  updateAccountSignature: updateSignature('account'),

  /** The server has the picture of this signature now. */
  updateSignatureUrl: updateUrl,

  /** Another one has signed before, and the server keeps that. */
  replace: (
    userId: Id,
    caseId: Id,
    signer: Signer,
    by: { readonly name: Text; readonly url: Text },
  ): Steps => [
    ...updateSignature(signer)(userId, caseId, by.name, null),
    ...updateUrl(userId, caseId, signer, by.url),
  ],

  /** Takes names and addresses from the server. Strokes stay, to be seen off line, until another has signed. */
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
        ON CONFLICT DO UPDATE SET ${takeOver('account')}, ${takeOver('salesRep')}`,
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
