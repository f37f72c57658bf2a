/** Who has signed for the usage of the open case. A signature that was accepted is never changed on the device. */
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
  /** As they were drawn on this device; empty otherwise. */
  readonly strokes: string;
  /** Of the server's picture; empty while the server has none. */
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

/** The representative signs with the own name. */
export const ownName = async ({ userId }: OpenCase): Promise<string> =>
  (await login.select(userId)).fullName ?? '';

const writes = {
  salesRep: { insert: table.steps.insertSalesRepSignature, update: table.steps.updateSalesRepSignature },
  account: { insert: table.steps.insertAccountSignature, update: table.steps.updateAccountSignature },
};

/**
 * Stores it with the case, which then waits to be sent. It goes only with unsaved usage for which it was given, when that is
 * dropped: otherwise it stays, since the signer may have left.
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
