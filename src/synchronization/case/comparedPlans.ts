/** Compares the plan of a surgery on this device with the server's, before an upload and after a refused one. */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { storedStatus } from '../../database/case/caseDetailFull.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import { coverageReps } from '../../database/lists/coverageReps.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import { mapCase } from './caseMapping.ts';
import type { CaseReply } from './caseReply.ts';
import { nameInstructions } from './fittingShipment.ts';
import { hasRequestArrived, nameSystems, neededSystems } from './loanerBankOrder.ts';
import { mergePlan } from './mergedPlan.ts';
import { mergePOs } from './mergedPOs.ts';
import type { Locked, NotTaken } from './settledPlan.ts';
import type { StoredCase } from './uploadedCase.ts';

/** Returns the fields that the server's version of a case no longer accepts, by the same rules as the pages. */
export type FindLocked = (
  present: { readonly caseStatusID: number; readonly usageStatus: number; readonly hasUsage: boolean },
  nextStatus: number | undefined,
) => ReadonlySet<string>;

/** Returns texts for the user for what the case tables contain only as ids. */
const wordsOf = async (userId: Id, { coverageRepId }: CaseColumns, shipping?: ShippingInstructions) => ({
  coverageRepName: await coverageReps.selectCoverageRepName(Number(coverageRepId)).catch(() => ''),
  shippingWords: await nameInstructions(userId, shipping),
});

/** Merges the user's plan with the server's. Without `findLocked`, all fields are locked. */
export async function comparePlans(
  { userId }: Session,
  stored: StoredCase,
  reply: CaseReply,
  findLocked?: FindLocked,
) {
  const { id } = stored;
  const [isUnsent, known, hasCompanyPOs] = await Promise.all([
    unsentFields.select(userId, id),
    unsentFields.selectKnown(userId, id),
    settings.selectManufacturerBusinessIO(userId),
  ]);
  const { fullCase, requestedItems } = mapCase(reply, hasCompanyPOs);
  const state = {
    caseStatusID: Number(storedStatus(fullCase)),
    usageStatus: Number(fullCase.usageStatus),
    hasUsage: reply.caseUsageFull.length > 0,
  };
  const ownStatus = Number(stored.caseStatusID);
  const nextStatus = isUnsent('caseStatusID') ? ownStatus : undefined;
  // If the server already has the status that the user has set, this status does not lock the changes made with it.
  const hasOwnStatus = nextStatus === state.caseStatusID;
  const locked: Locked = {
    has: (field) => !findLocked || (!hasOwnStatus && findLocked(state, nextStatus).has(field)),
  };
  const shippingInstructions = reply.caseShippingInstructionsWS.at(-1);
  const plan = mergePlan({
    own: { ...stored, ...(await wordsOf(userId, stored, stored.shippingInstructions)) },
    present: {
      ...fullCase,
      ...(await wordsOf(userId, fullCase, shippingInstructions)),
      requestedItems,
      shippingInstructions,
    },
    isUnsent,
    known,
    locked,
  });
  const request = reply.loanerBankRequestWS.at(-1);
  // A request with an id is already on the server. It is locked and never sent again.
  const ownRequest = stored.loanerBankRequest?.id ? undefined : stored.loanerBankRequest;
  const isRequestTaken = !request && !locked.has('productSystems') && !locked.has('loanerBankRequest');
  const selections = [stored.assignedProdSystems, plan.columns.assignedProdSystems];
  // If the user has cancelled the case, they do not expect that the request is sent.
  const isCancelledByUser = ownStatus === CASE_STATUS_CODE.CANCELLED && plan.isOwn('caseStatusID');
  const isRequestRefused =
    !isRequestTaken && !isCancelledByUser && !hasRequestArrived(ownRequest, request, selections);
  const refusedSystems = isRequestRefused ? neededSystems(ownRequest, stored.assignedProdSystems) : [];
  const notTaken: readonly NotTaken[] = [
    ...plan.notTaken,
    ...(refusedSystems.length > 0
      ? [
          {
            name: label('lbl_LB_Product_Systems'),
            entered: (await nameSystems(userId, refusedSystems)).join(', '),
          },
        ]
      : []),
  ];
  const { po, unplaced } = mergePOs(stored.po ?? '', String(fullCase.po ?? ''), plan.isOwn);
  return {
    plan: { ...plan, notTaken, columns: { ...plan.columns, po } },
    // With POs by company, the company has no order in the case any more. Otherwise the PO has lost its place because
    // POs now have another form. The notice tells the two apart by the company id.
    unplacedPOs: hasCompanyPOs
      ? unplaced
      : unplaced.map(({ po: number }) => ({ po: number, companyId: undefined })),
    isUnsent,
    known,
    fullCase,
    request,
    ownRequest: isRequestTaken ? ownRequest : undefined,
    /** True if somebody else has cancelled the case meanwhile. */
    isCancelled: state.caseStatusID === CASE_STATUS_CODE.CANCELLED && ownStatus !== state.caseStatusID,
  };
}
