/** Lists the user's changes that a case no longer accepts, so that the user can report them to the office by phone. */
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { signers } from '../../database/case/caseSignatures.ts';
import type { IsUnsent } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { isSalesRep, login } from '../../database/session/login.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { nameChanges } from '../usage/nameUnits.ts';
import { findRefusedUsage } from '../usage/refusedUsage.ts';
import type { CaseReply } from './caseReply.ts';
import { comparePlans } from './comparedPlans.ts';
import { isSameName, presentSignatures } from './presentSignatures.ts';
import { type NotTaken, tellNotTaken } from './settledPlan.ts';
import { readStoredCase, type StoredCase } from './uploadedCase.ts';

/**
 * Returns the refused signatures with the names of the signers. The user must know the names, because these people may
 * have left and cannot sign again.
 */
function unsentSignatures({ signatures }: StoredCase, isUnsent: IsUnsent, reply: CaseReply): NotTaken[] {
  const present = presentSignatures(reply);
  return signers.flatMap((signer) => {
    const name = signatures?.[`${signer}SignatureName`] ?? '';
    const isDrawn = signatures?.[`${signer}SignatureData`] && !signatures[`${signer}SignatureUrl`];
    const isThere = present[signer].url && isSameName(present[signer].name, name);
    const isLost = isDrawn && !isThere && isUnsent(`${signer}Signature`);
    return isLost ? { name: label('a_signature'), entered: name } : [];
  });
}

interface RefusedChanges {
  /** Used units that only this device has. They are kept until the user has confirmed the message about these units. */
  readonly missing: readonly UsageRow[];
  readonly texts: readonly string[];
}

export async function refusedChanges(
  session: Session,
  caseId: number,
  reply: CaseReply,
): Promise<RefusedChanges> {
  const stored = await readStoredCase(session, caseId);
  if (!stored) return { missing: [], texts: [] };
  const [{ plan, isUnsent, unplacedPOs }, { missing, changes }, { roles = null }] = await Promise.all([
    comparePlans(session, stored, reply),
    findRefusedUsage(session, caseId, reply),
    login.select(session.userId),
  ]);
  const isPO = ({ field, entered }: NotTaken) => field === 'po' && entered !== '';
  const numbers = [
    ...plan.notTaken.filter(isPO).map(({ entered }) => entered),
    ...unplacedPOs.map(({ po }) => po),
  ];
  return {
    missing,
    texts: [
      ...tellNotTaken([
        ...plan.notTaken.filter((change) => !isPO(change)),
        ...(stored.notes ? [{ name: label('a_notes'), entered: stored.notes }] : []),
        ...(await nameChanges(session.userId, changes)),
        ...unsentSignatures(stored, isUnsent, reply),
      ]),
      ...numbers.map((number) => message(isSalesRep(roles) ? 'msgPONotTaken' : 'msgPOForOffice', number)),
    ],
  };
}
