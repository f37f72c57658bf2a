/**
 * The signatures that confirm the usage of a case: one of the sales representative and one of the hospital (`account`).
 * Each has the signer's name, the strokes drawn on this device, and the URL of the picture on the server.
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

/** Fails if the case already has a row. */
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
 * True if the server still has the signature that was drawn on this device. Compares the signer's name too, because all
 * signatures of a case may have the same URL.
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

  updateSignatureUrl: updateUrl,

  /** Replaces the signature on this device with the server's signature. Called if somebody else has signed first. */
  replace: (
    userId: Id,
    caseId: Id,
    signer: Signer,
    by: { readonly name: Text; readonly url: Text },
  ): Steps => [
    ...updateSignature(signer)(userId, caseId, by.name, null),
    ...updateUrl(userId, caseId, signer, by.url),
  ],

  /**
   * Stores the names of the signers and the URLs of their signatures from the server. If somebody else has signed
   * since, deletes the strokes that were drawn on this device. Otherwise the strokes can be shown without a network.
   */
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
