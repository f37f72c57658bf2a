import type { Id } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseSignatures, signers } from '../../database/case/caseSignatures.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { changedChoices, isOwn } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import { enteredPOs } from './mergedPOs.ts';

/** The numbers that were entered here, and that the server does not have. */
async function unsentPOs(userId: Id, caseId: number): Promise<string[]> {
  const [stored, isUnsent] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    unsentFields.select(userId, caseId),
  ]);
  const numbers = enteredPOs(stored?.po ?? '', isUnsent).map(({ po }) => po);
  return numbers.filter((number) => !['', 'null'].includes(number));
}

/** Who has signed here for what the server does not take. They may have left by now. */
async function unsentSigners(userId: Id, caseId: number): Promise<string[]> {
  const [stored, isUnsent] = await Promise.all([
    caseSignatures.select(userId, caseId),
    unsentFields.select(userId, caseId),
  ]);
  return signers.flatMap((signer) => {
    const isDrawn = stored?.[`${signer}SignatureData`] && !stored[`${signer}SignatureUrl`];
    return isDrawn && isUnsent(`${signer}Signature`) ? (stored[`${signer}SignatureName`] ?? '') : [];
  });
}

/** What the user of a case that the server keeps as it is would otherwise miss too late, or never. */
export async function refusedChanges({ userId }: Session, caseId: number): Promise<string[]> {
  const [units, removed, numbers, names] = await Promise.all([
    usage.selectUsagesByCaseId(userId, caseId),
    removedUsage.select(userId, caseId),
    unsentPOs(userId, caseId),
    unsentSigners(userId, caseId),
  ]);
  const changed = new Set(units.filter((unit) => !isOwn(unit)).flatMap(changedChoices));
  const hasPrices = changed.delete('unitActualPrice');
  changed.delete('priceException');
  return [
    ...(hasPrices ? [message('msgPricesNotTaken')] : []),
    ...(changed.size + removed.length > 0 ? [message('msgUsageChangesNotTaken')] : []),
    ...names.map((name) => message('msgSignatureNotTaken', name)),
    ...numbers.map((number) => message('msgPONotTaken', number)),
  ];
}
