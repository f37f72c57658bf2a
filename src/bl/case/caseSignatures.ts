/** Who has signed for the usage of the open case. A signature that was accepted is never changed on the device. */
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseSending } from '../../database/case/caseSending.ts';
import { type Signer, caseSignatures as table } from '../../database/case/caseSignatures.ts';
import {
  type LostSignature,
  signedFor,
  type UnsavedSignature,
  unsavedSignatures,
} from '../../database/case/unsavedSignatures.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { login } from '../../database/session/login.ts';
import { hasUnsavedChanges } from '../../database/usage/unsavedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import { onScreen } from '../onScreen.ts';
import { nameCase } from './nameCase.ts';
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
 * Stores it with the case, which then waits to be sent. Going back without saving takes it away only with the usage for
 * which it was given: otherwise it stays, since the signer may have left.
 */
export async function acceptSignature(
  openCase: OpenCase,
  signer: Signer,
  name: string,
  strokes: string,
): Promise<void> {
  const { userId, id } = openCase;
  const units = signedFor(await usage.selectUsagesByCaseId(userId, id));
  const isForUnsaved =
    openCase.usageCopy !== undefined &&
    (await hasUnsavedChanges(currentSession.select().customer, userId, id));
  await failingWith([1078, 'msgErrorCaseNotSavedLocal'], async () => {
    const write = writes[signer][(await table.select(userId, id)) ? 'update' : 'insert'];
    await executeTransaction('customer', () => [
      ...caseHeaders.steps.updateNoSave(userId, openCase.id, openCase.id, '*'),
      ...unsentFields.steps.add(userId, openCase.id, [`${signer}Signature`]),
      ...write(userId, openCase.id, name, strokes),
      ...unsavedSignatures.steps.add(userId, openCase.id, signer, units),
    ]);
  });
  if (!isForUnsaved) openCase.wasUnsaved = true;
  markCaseAsNotSaved(openCase);
}

interface UnsentSignature extends UnsavedSignature {
  readonly name: string;
}

/** Those that stand in the case. */
export async function findUnsent({
  userId,
  id,
}: Pick<OpenCase, 'userId' | 'id'>): Promise<UnsentSignature[]> {
  const [given, stored] = await Promise.all([unsavedSignatures.select(userId, id), table.select(userId, id)]);
  return given
    .filter(({ name }) => name === null)
    .map((one) => ({ ...one, name: stored?.[`${one.signer}SignatureName`] ?? '' }));
}

/**
 * Who has signed for other used units than the case has by now. One whose signature is on its way has signed for what went
 * with it.
 */
export async function findOutdated(openCase: Pick<OpenCase, 'userId' | 'id'>): Promise<UnsentSignature[]> {
  const { userId, id } = openCase;
  if (await caseSending.selectSent(userId, id)) return [];
  const present = signedFor(await usage.selectUsagesByCaseId(userId, id));
  return (await findUnsent(openCase)).filter(({ units }) => units !== present);
}

export function tellOfLostSignatures({ id }: Pick<OpenCase, 'id'>, lost: readonly LostSignature[]): void {
  if (lost.length === 0) return;
  const texts = lost.map(({ name, signedBy }) =>
    signedBy ? message('msgSignedByOthers', name, signedBy) : message('msgSignedForOtherUsage', name),
  );
  void onScreen.notice.raise(new NumberedError(undefined, `${nameCase(id)}: ${texts.join('\n')}`));
}
