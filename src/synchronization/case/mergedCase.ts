/**
 * Merges a case with the server's version before the case is sent. Only the fields that the user has changed are taken
 * from this device, because a save must not undo changes of the office.
 */
import type { Id } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { caseDetailFull, storedStatus } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import {
  caseShippingInstructions,
  type ShippingInstructions,
} from '../../database/case/caseShippingInstructions.ts';
import { caseSignatures, type Signer, signers } from '../../database/case/caseSignatures.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import type { IsUnsent } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import type { Steps } from '../../database/steps.ts';
import { isOwn as isOwnUnit } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import { nameUnits } from '../usage/nameUnits.ts';
import type { CaseReply } from './caseReply.ts';
import { comparePlans, type FindLocked } from './comparedPlans.ts';
import { fitShipment } from './fittingShipment.ts';
import { type KnownPlan, knownPlan } from './knownPlan.ts';
import type { EnteredPO } from './mergedPOs.ts';
import { isSameName, presentSignatures } from './presentSignatures.ts';
import { tellNotTaken } from './settledPlan.ts';
import type { StoredCase } from './uploadedCase.ts';

/**
 * Columns for which the server's values are ignored. This device manages the first group. The second group belongs to
 * lists that are not merged here, such as the usage and the kits.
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

/**
 * Returns the unsent signatures that were drawn on this device. If another person has signed on the server meanwhile,
 * the server's signature is kept, and `notices` contains a message.
 */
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

/** Returns a message for each PO that cannot be saved. */
const tellUnplaced = (userId: Id, unplaced: readonly EnteredPO[]): Promise<string[]> =>
  Promise.all(
    unplaced.map(async ({ po, companyId }) => {
      if (companyId === undefined) return message('msgPOWithoutPlace', po);
      const [company] = await settings.selectCompanyNameById(userId, companyId);
      return message('msgPOWithoutUsage', po, company?.companyName ?? '');
    }),
  );

interface MergedCase {
  readonly merged: StoredCase;
  readonly known: KnownPlan;
  /** Database steps that store the server's changes after the upload. */
  readonly steps: Steps;
  /** Messages for the user, to be shown after the upload. */
  readonly notices: readonly string[];
}

export async function mergeCase(
  session: Session,
  stored: StoredCase,
  reply: CaseReply,
  findLocked: FindLocked,
): Promise<MergedCase> {
  const { userId } = session;
  const { id } = stored;
  const [compared, units] = await Promise.all([
    comparePlans(session, stored, reply, findLocked),
    usage.selectUsagesByCaseId(userId, id),
  ]);
  const { plan, isUnsent, known, fullCase, request, ownRequest, isCancelled } = compared;
  const { isOwn, requestedItems } = plan;
  const columns: CaseColumns = {
    ...Object.fromEntries(
      Object.entries(fullCase).filter(
        ([name]) => name in stored && !ownColumns.includes(name) && !isOwn(name),
      ),
    ),
    ...plan.columns,
  };
  const signing = mergeSignatures(stored, isUnsent, reply);
  const recorded = isCancelled ? nameUnits(units.filter(isOwnUnit)) : '';
  const hasOwnShipping = isOwn('shippingInstructions');
  const planned = { ...stored, ...(columns as Partial<StoredCase>) };
  const adapt = <S extends ShippingInstructions>(shipment: S | undefined) =>
    fitShipment(shipment, stored, planned);
  const [shipping, lent] = await Promise.all([
    adapt(hasOwnShipping ? stored.shippingInstructions : undefined),
    adapt(ownRequest),
  ]);
  const unfit = [...new Set([...shipping.unfit, ...lent.unfit])];
  const isSameStatus = isOwn('caseStatusID') || Number(fullCase.caseStatusID) === stored.caseStatusID;
  const caseCanceledCode = isSameStatus ? stored.caseCanceledCode : '';
  const shown = isOwn('caseStatusID')
    ? columns
    : { ...columns, caseStatusID: storedStatus(fullCase), caseCanceledCode };
  return {
    merged: {
      ...planned,
      caseCanceledCode,
      signatures: signing.signatures,
      requestedItems,
      loanerBankRequest: lent.shipment,
      shippingInstructions: shipping.shipment,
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
      ...signing.steps,
    ],
    notices: [
      ...(recorded ? [message('msgUsedInCancelledCase', recorded)] : []),
      ...tellNotTaken(plan.notTaken),
      ...(await tellUnplaced(userId, compared.unplacedPOs)),
      ...plan.notices,
      ...(unfit.length > 0 ? [message('msgShipmentUnfit', unfit.join('\n'))] : []),
      ...signing.notices,
    ],
  };
}
