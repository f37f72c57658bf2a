import { asInReply } from '../../core/requests.ts';
import type { Signer } from '../../database/case/caseSignatures.ts';
import type { CaseReply } from './caseReply.ts';

interface PresentSignature {
  readonly name: string;
  /** Null until somebody has signed. */
  readonly url: string | null;
}

export const isSameName = (one: string, other: string) => asInReply(one) === asInReply(other);

export function presentSignatures(reply: CaseReply): Readonly<Record<Signer, PresentSignature>> {
  const { accountSigneeName, accountSignatureUrl, salesSigneeRepName, salesRepSignatureUrl } =
    reply.caseServiceEntityWS;
  return {
    account: { name: accountSigneeName ?? '', url: accountSignatureUrl },
    salesRep: { name: salesSigneeRepName ?? '', url: salesRepSignatureUrl },
  };
}
