/**
 * Reads and stores the signatures for the usage of the open case. Users cannot change a signature after tapping Accept.
 */
import { failingWith } from '../../core/failures.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { type Signer, caseSignatures as table } from '../../database/case/caseSignatures.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import { executeTransaction } from '../../database/commands.ts';
import { login } from '../../database/session/login.ts';
import type { Steps } from '../../database/steps.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { markCaseAsNotSaved, type OpenCase } from './openCase.ts';

export interface Signature {
  readonly name: string;
  /** Empty if the signature was not drawn on this device. */
  readonly strokes: string;
  /** The address of the signature's picture on the server. Empty if the server has no picture yet. */
  readonly url: string;
}

export async function readSignature({ userId, id }: OpenCase, signer: Signer): Promise<Signature> {
  const stored = await table.select(userId, id);
  return {
    name: stored?.[`${signer}SignatureName`] ?? '',
    strokes: stored?.[`${signer}SignatureData`] ?? '',
    url: stored?.[`${signer}SignatureUrl`] ?? '',
  };
}

/** Returns the user's own name, with which the sales representative signs. */
export const ownName = async ({ userId }: OpenCase): Promise<string> =>
  (await login.select(userId)).fullName ?? '';

const writes = {
  salesRep: { insert: table.steps.insertSalesRepSignature, update: table.steps.updateSalesRepSignature },
  account: { insert: table.steps.insertAccountSignature, update: table.steps.updateAccountSignature },
};

/**
 * Stores a signature, and marks the case as unsent. If the user leaves the case without saving, the signature is kept,
 * because the signer may have left. Exception: a signature for unsaved usage is deleted together with that usage.
 */
export async function acceptSignature(
  openCase: OpenCase,
  signer: Signer,
  name: string,
  strokes: string,
): Promise<void> {
  const { userId, id } = openCase;
  const isForUnsaved = openCase.hasUsageCopy && (await unchangedUsage.isOutdated(userId, id));
  await failingWith([1078, 'msgErrorCaseNotSavedLocal'], async () => {
    const write = writes[signer][(await table.select(userId, id)) ? 'update' : 'insert'];
    await executeTransaction('customer', () => [
      ...caseHeaders.steps.updateNoSave(userId, openCase.id, openCase.id, '*'),
      ...unsentFields.steps.add(userId, openCase.id, [`${signer}Signature`]),
      ...write(userId, openCase.id, name, strokes),
    ]);
  });
  if (isForUnsaved) openCase.signedUnsaved.set(signer, name);
  else openCase.wasUnsaved = true;
  markCaseAsNotSaved(openCase);
}

export const dropSignature = ({ userId, id }: OpenCase, signer: Signer): Steps => [
  ...writes[signer].update(userId, id, null, null),
  ...unsentFields.steps.remove(userId, id, `${signer}Signature`),
];
