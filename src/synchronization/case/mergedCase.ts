/**
 * A known case as it is sent: the server's, with what the user has changed in it. The company goes on planning while a
 * case lies on a device, and a save must not take that back.
 */
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { caseDetailFull, storedStatus } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { caseSignatures, type Signer, signers } from '../../database/case/caseSignatures.ts';
import { type LoanerBankRequest, loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { unplacedPOs } from '../../database/case/unplacedPOs.ts';
import { type IsUnsent, unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import type { Steps } from '../../database/steps.ts';
import { mapCase } from './caseMapping.ts';
import type { CaseReply } from './caseReply.ts';
import { type KnownPlan, knownPlan } from './knownPlan.ts';
import { mergePlan } from './mergedPlan.ts';
import { mergePOs } from './mergedPOs.ts';
import { isSameName, presentSignatures } from './presentSignatures.ts';
import type { StoredCase } from './uploadedCase.ts';

/**
 * What is this device's own, or belongs to lists that a save does not bring. The server keeps to itself why a case is
 * cancelled.
 */
const ownColumns: readonly string[] = [
  ...['userId', 'id', 'timestamp', 'notes', 'errorCode', 'isConfirmed', 'caseCanceledCode'],
  ...[
    'usageStatus',
    'usageTimestamp',
    'usedItems',
    'externalItems',
    'assignedKits',
    'assignedInventoryItems',
  ],
];

/** What was drawn on this device is sent once, and never over the signature that another one has given meanwhile. */
function mergeSignatures({ userId, id, signatures }: StoredCase, isUnsent: IsUnsent, reply: CaseReply) {
  const present = presentSignatures(reply);
  const unsent = signers.filter(
    (signer) => signatures?.[`${signer}SignatureData`] && isUnsent(`${signer}Signature`),
  );
  const nameOf = (signer: Signer) => signatures?.[`${signer}SignatureName`] ?? '';
  const late = unsent.filter(
    (signer) => present[signer].url && !isSameName(present[signer].name, nameOf(signer)),
  );
  const isSent = (signer: Signer) => unsent.includes(signer) && !late.includes(signer);
  return {
    signatures: signatures && {
      ...signatures,
      ...(isSent('account') ? {} : { accountSignatureData: null }),
      ...(isSent('salesRep') ? {} : { salesRepSignatureData: null }),
    },
    steps: late.flatMap((signer) => caseSignatures.steps.replace(userId, id, signer, present[signer])),
    notices: late.map((signer) => message('msgSignedByOthers', nameOf(signer), present[signer].name)),
  };
}

/** The answer to an earlier sending may have been lost. */
const isSameRequest = (own: Partial<LoanerBankRequest>, present: LoanerBankRequest | undefined): boolean => {
  const systems = (request: Partial<LoanerBankRequest> | undefined) =>
    (request?.productSystemIds ?? '').split('||').filter(Boolean).sort().join();
  return systems(own) === systems(present);
};

interface MergedCase {
  readonly merged: StoredCase;
  readonly known: KnownPlan;
  /** Stores the server's part of it, once all is sent. */
  readonly steps: Steps;
  /** What the user is to know of it then. */
  readonly notices: readonly string[];
}

/** What the server's case no longer takes of a plan, by the rules of the pages. */
export type FindLocked = (
  present: { readonly caseStatusID: number; readonly usageStatus: number; readonly hasUsage: boolean },
  ownStatus: number,
) => ReadonlySet<string>;

export async function mergeCase(
  { userId }: Session,
  stored: StoredCase,
  reply: CaseReply,
  findLocked: FindLocked,
): Promise<MergedCase> {
  const { id } = stored;
  const [isUnsent, { known, notices }, hasCompanyPOs] = await Promise.all([
    unsentFields.select(userId, id),
    unsentFields.selectKnown(userId, id),
    settings.selectManufacturerBusinessIO(userId),
  ]);
  const { fullCase, requestedItems: presentItems } = mapCase(reply, hasCompanyPOs);
  const state = {
    caseStatusID: Number(storedStatus(fullCase)),
    usageStatus: Number(fullCase.usageStatus),
    hasUsage: reply.caseUsageFull.length > 0,
  };
  const ownStatus = Number(stored.caseStatusID);
  // A status that was set here, and has arrived, locks nothing that was entered with it.
  const hasOwnStatus = isUnsent('caseStatusID') && ownStatus === state.caseStatusID;
  const locked = hasOwnStatus ? new Set<string>() : findLocked(state, ownStatus);
  const plan = mergePlan({
    own: stored,
    present: {
      ...fullCase,
      requestedItems: presentItems,
      shippingInstructions: reply.caseShippingInstructionsWS.at(-1),
    },
    isUnsent,
    known,
    locked,
  });
  const { isOwn, requestedItems } = plan;
  const { po, unplaced } = mergePOs(stored.po ?? '', String(fullCase.po ?? ''), isOwn);
  const columns: CaseColumns = {
    ...Object.fromEntries(
      Object.entries(fullCase).filter(
        ([name]) => name in stored && !ownColumns.includes(name) && !isOwn(name),
      ),
    ),
    ...plan.columns,
    po,
  };
  const signing = mergeSignatures(stored, isUnsent, reply);
  const request = reply.loanerBankRequestWS.at(-1);
  const hasOwnShipping = isOwn('shippingInstructions');
  // One that the server has is locked, and never sent again.
  const ownRequest = stored.loanerBankRequest?.id ? undefined : stored.loanerBankRequest;
  const isRequestTaken = !request && !locked.has('productSystems');
  const isRequestLost = ownRequest && !isRequestTaken && !isSameRequest(ownRequest, request);
  const isSameStatus = isOwn('caseStatusID') || Number(fullCase.caseStatusID) === stored.caseStatusID;
  const caseCanceledCode = isSameStatus ? stored.caseCanceledCode : '';
  const shown = isOwn('caseStatusID')
    ? columns
    : { ...columns, caseStatusID: storedStatus(fullCase), caseCanceledCode };
  return {
    merged: {
      ...stored,
      ...(columns as Partial<StoredCase>),
      caseCanceledCode,
      signatures: signing.signatures,
      requestedItems,
      loanerBankRequest: isRequestTaken ? ownRequest : undefined,
      shippingInstructions: hasOwnShipping ? stored.shippingInstructions : undefined,
    },
    known: knownPlan(stored, known, plan.replaced),
    steps: [
      ...caseHeaders.steps.update(userId, id, shown),
      ...caseDetailFull.steps.updateById(userId, id, shown),
      ...caseInventoryItems.steps.deleteItems(userId, id),
      ...caseInventoryItems.steps.saveMultiple(userId, requestedItems),
      ...(hasOwnShipping
        ? []
        : caseShippingInstructions.steps.updateMultiple(userId, id, reply.caseShippingInstructionsWS)),
      ...loanerBankRequest.steps.replaceAccepted(userId, id, request),
      ...unplacedPOs.steps.add(userId, id, unplaced),
      ...signing.steps,
    ],
    notices: [
      ...new Set([
        ...notices,
        ...plan.notices,
        ...(isRequestLost ? [message('msgPlanNotTaken', label('lbl_LB_Product_Systems'))] : []),
        ...signing.notices,
      ]),
    ],
  };
}
