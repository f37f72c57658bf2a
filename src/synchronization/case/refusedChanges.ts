import { readSinglePO } from '../../core/companyPOs.ts';
import type { Id } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseSignatures, signers } from '../../database/case/caseSignatures.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Choice } from '../../database/usage/unitChanges.ts';
import { compareUsage } from '../usage/refusedUsage.ts';
import type { CaseReply } from './caseReply.ts';
import { enteredPOs } from './mergedPOs.ts';
import { isSameName, presentSignatures } from './presentSignatures.ts';

/** The numbers that were entered here, and that the server does not have. */
async function unsentPOs(userId: Id, caseId: number, reply: CaseReply): Promise<string[]> {
  const [stored, isUnsent] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    unsentFields.select(userId, caseId),
  ]);
  const present = [reply.caseServiceEntityWS.po, ...reply.caseOrderPOWS.map(({ poNumber }) => poNumber)];
  const known = ['', 'null', ...present.map((po) => readSinglePO(po ?? ''))];
  const numbers = enteredPOs(stored?.po ?? '', isUnsent).map(({ po }) => po);
  return numbers.filter((number) => !known.includes(number));
}

/** Who has signed here for what the server does not take. They may have left by now. */
async function unsentSigners(userId: Id, caseId: number, reply: CaseReply): Promise<string[]> {
  const [stored, isUnsent] = await Promise.all([
    caseSignatures.select(userId, caseId),
    unsentFields.select(userId, caseId),
  ]);
  const present = presentSignatures(reply);
  return signers.flatMap((signer) => {
    const name = stored?.[`${signer}SignatureName`] ?? '';
    const isDrawn = stored?.[`${signer}SignatureData`] && !stored[`${signer}SignatureUrl`];
    const isThere = present[signer].url && isSameName(present[signer].name, name);
    return isDrawn && !isThere && isUnsent(`${signer}Signature`) ? name : [];
  });
}

/** What the user of a case that the server keeps as it is would otherwise miss too late, or never. */
export async function refusedChanges(session: Session, caseId: number, reply: CaseReply) {
  const { userId } = session;
  const [{ missing, changed, hasRemoved }, numbers, names] = await Promise.all([
    compareUsage(session, caseId, reply),
    unsentPOs(userId, caseId, reply),
    unsentSigners(userId, caseId, reply),
  ]);
  const prices: readonly Choice[] = ['unitActualPrice', 'priceException'];
  const hasPrices = changed.has('unitActualPrice');
  const hasOthers = hasRemoved || [...changed].some((choice) => !prices.includes(choice));
  return {
    missing,
    texts: [
      ...(hasPrices ? [message('msgPricesNotTaken')] : []),
      ...(hasOthers ? [message('msgUsageChangesNotTaken')] : []),
      ...names.map((name) => message('msgSignatureNotTaken', name)),
      ...numbers.map((number) => message('msgPONotTaken', number)),
    ],
  };
}
