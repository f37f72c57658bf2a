/**
 * Signatures that the server does not have yet, each with the used units for which it was given. Nobody may read one beside
 * another list: as long as some of these units wait for their user, the signature waits here.
 */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { type Steps, tableChanges } from '../steps.ts';
import { itemOf } from '../usage/alikeUnits.ts';
import type { UsageRow } from '../usage/usageReads.ts';
import type { Signer } from './caseSignatures.ts';
import { unsentFields } from './unsentFields.ts';

export interface UnsavedSignature {
  readonly signer: Signer;
  /** Nothing while it stands in the case. */
  readonly name: string | null;
  /** See `signedFor`. */
  readonly units: string;
}

export interface LostSignature extends UnsavedSignature {
  /** Who stands in the case in this place. */
  readonly signedBy?: string | null | undefined;
}

/** By these a signer knows what he has signed for. The server may still tell what a tag belongs to. */
export const signedFor = (units: readonly Pick<UsageRow, 'catalog' | 'lotCode' | 'rfid'>[]): string =>
  JSON.stringify(units.map((unit) => (unit.rfid ? `#${unit.rfid}` : itemOf(unit))).sort());

const ofSigner = 'userId = ?1 AND caseId = ?2 AND signer = ?3';

const changes = tableChanges({
  add: (userId: Id, caseId: Id, signer: Signer, units: string): Steps => [
    {
      sql: 'INSERT OR REPLACE INTO unsavedSignatures (userId, caseId, signer, units) VALUES (?, ?, ?, ?)',
      values: [userId, caseId, signer, units],
    },
  ],

  remove: (userId: Id, caseId: Id, signer: Signer): Steps => [
    { sql: `DELETE FROM unsavedSignatures WHERE ${ofSigner}`, values: [userId, caseId, signer] },
  ],

  takeFromCase: (userId: Id, caseId: Id, signer: Signer): Steps => [
    {
      sql: `
        UPDATE caseSignatures SET ${signer}SignatureName = NULL, ${signer}SignatureData = NULL
        WHERE userId = ? AND caseId = ?`,
      values: [userId, caseId],
    },
    ...unsentFields.steps.remove(userId, caseId, `${signer}Signature`),
  ],

  /** For whoever has signed for other units. */
  drop: (userId: Id, caseId: Id, signer: Signer): Steps => [
    ...changes.steps.takeFromCase(userId, caseId, signer),
    ...changes.steps.remove(userId, caseId, signer),
  ],

  hold: (userId: Id, caseId: Id, signer: Signer): Steps => [
    {
      sql: `
        UPDATE unsavedSignatures SET name = ${signer}SignatureName, strokes = ${signer}SignatureData
        FROM caseSignatures signed
        WHERE unsavedSignatures.userId = ?1 AND unsavedSignatures.caseId = ?2 AND signer = ?3
        AND signed.userId = ?1 AND signed.caseId = ?2`,
      values: [userId, caseId, signer],
    },
    ...changes.steps.takeFromCase(userId, caseId, signer),
  ],

  /** Back into the case, which is not saved yet. */
  putBack: (userId: Id, caseId: Id, signer: Signer): Steps => [
    {
      sql: `
        INSERT INTO caseSignatures (userId, caseId, ${signer}SignatureName, ${signer}SignatureData)
        SELECT userId, caseId, name, strokes FROM unsavedSignatures WHERE ${ofSigner}
        ON CONFLICT DO UPDATE SET ${signer}SignatureName = excluded.${signer}SignatureName,
          ${signer}SignatureData = excluded.${signer}SignatureData`,
      values: [userId, caseId, signer],
    },
    {
      sql: `UPDATE unsavedSignatures SET name = NULL, strokes = NULL WHERE ${ofSigner}`,
      values: [userId, caseId, signer],
    },
    ...unsentFields.steps.add(userId, caseId, [`${signer}Signature`]),
  ],

  /** The server has those that stand in the case. */
  settle: (userId: Id, caseId: Id): Steps => [
    {
      sql: 'DELETE FROM unsavedSignatures WHERE userId = ? AND caseId = ? AND name IS NULL',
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
