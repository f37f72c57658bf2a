/**
 * Signatures that were given for used units which are not saved. Nobody may read them beside another list: as long as the
 * units wait for their user, the signatures wait here.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { type Signer, signers } from './caseSignatures.ts';
import { unsentFields } from './unsentFields.ts';

export interface UnsavedSignature {
  readonly signer: Signer;
  /** Nothing while it stands in the case. */
  readonly name: string | null;
  /** Those for which it was given. */
  readonly units: string | null;
}

const ofSigner = (signer: Signer) =>
  `unsavedSignatures.userId = ?1 AND unsavedSignatures.caseId = ?2 AND signer = '${signer}'`;

const forEach = (userId: Id, caseId: Id, sql: (signer: Signer) => readonly string[]): Steps =>
  signers.flatMap(sql).map((one) => ({ sql: one, values: [userId, caseId] }));

const changes = tableChanges({
  add: (userId: Id, caseId: Id, signer: Signer): Steps => [
    {
      sql: 'INSERT OR REPLACE INTO unsavedSignatures (userId, caseId, signer) VALUES (?, ?, ?)',
      values: [userId, caseId, signer],
    },
  ],

  takeFromCase: (userId: Id, caseId: Id): Steps =>
    forEach(userId, caseId, (signer) => [
      `UPDATE caseSignatures SET ${signer}SignatureName = NULL, ${signer}SignatureData = NULL
      WHERE userId = ?1 AND caseId = ?2 AND EXISTS (SELECT 1 FROM unsavedSignatures WHERE ${ofSigner(signer)})`,
      `DELETE FROM unsentFields WHERE userId = ?1 AND caseId = ?2 AND field = '${signer}Signature'
      AND EXISTS (SELECT 1 FROM unsavedSignatures WHERE ${ofSigner(signer)})`,
    ]),

  hold: (userId: Id, caseId: Id, units: string): Steps => [
    ...forEach(userId, caseId, (signer) => [
      `UPDATE unsavedSignatures SET name = ${signer}SignatureName, strokes = ${signer}SignatureData
      FROM caseSignatures signed
      WHERE ${ofSigner(signer)} AND strokes IS NULL AND signed.userId = ?1 AND signed.caseId = ?2`,
    ]),
    {
      sql: 'UPDATE unsavedSignatures SET units = ? WHERE userId = ? AND caseId = ? AND units IS NULL',
      values: [units, userId, caseId],
    },
    ...changes.steps.takeFromCase(userId, caseId),
  ],

  /** Back into the case, which is not saved yet. */
  putBack: (userId: Id, caseId: Id, signer: Signer): Steps => [
    {
      sql: `
        INSERT INTO caseSignatures (userId, caseId, ${signer}SignatureName, ${signer}SignatureData)
        SELECT userId, caseId, name, strokes FROM unsavedSignatures
        WHERE ${ofSigner(signer)} AND strokes IS NOT NULL
        ON CONFLICT DO UPDATE SET ${signer}SignatureName = excluded.${signer}SignatureName,
          ${signer}SignatureData = excluded.${signer}SignatureData`,
      values: [userId, caseId],
    },
    ...unsentFields.steps.add(userId, caseId, [`${signer}Signature`]),
    ...changes.steps.add(userId, caseId, signer),
  ],

  remove: (userId: Id, caseId: Id, signer: Signer): Steps => [
    {
      sql: 'DELETE FROM unsavedSignatures WHERE userId = ? AND caseId = ? AND signer = ?',
      values: [userId, caseId, signer],
    },
  ],

  /** Those that stand in the case belong to what is saved there. */
  settle: (userId: Id, caseId: Id): Steps => [
    {
      sql: 'DELETE FROM unsavedSignatures WHERE userId = ? AND caseId = ? AND strokes IS NULL',
      values: [userId, caseId],
    },
  ],
});

export const unsavedSignatures = {
  ...changes,

  select: (userId: Id, caseId: Id): Promise<UnsavedSignature[]> =>
    executeReader('customer', 'SELECT * FROM unsavedSignatures WHERE userId = ? AND caseId = ?', [
      userId,
      caseId,
    ]),
};
