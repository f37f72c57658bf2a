/**
 * Merges the plan of a case on this device with the server's version. The plan consists of the fields that both the
 * user and the office can change, such as the date and the kits.
 */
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

/**
 * Returns the fields that cannot be changed any more, by the same rules as the pages of a case. `present`: the case on
 * the server. `nextStatus`: the new status, if the user has changed the status.
 */
export type FindLocked = (
  present: { readonly caseStatusID: number; readonly usageStatus: number; readonly hasUsage: boolean },
  nextStatus: number | undefined,
) => ReadonlySet<string>;

const wordsOf = async (userId: Id, { coverageRepId }: CaseColumns, shipping?: ShippingInstructions) => ({
  coverageRepName: await coverageReps.selectCoverageRepName(Number(coverageRepId)).catch(() => ''),
  shippingWords: await nameInstructions(userId, shipping),
});

/** If `findLocked` is missing, the server has refused the whole case, and all fields count as locked. */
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
  // A new status can lock other fields, for example after a cancellation. But if the server already has the user's
  // status, lock no fields: the user made the other changes together with this status.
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
  // A loaner bank request with an id is already on the server.
  const ownRequest = stored.loanerBankRequest?.id ? undefined : stored.loanerBankRequest;
  const isRequestTaken = !request && !locked.has('productSystems') && !locked.has('loanerBankRequest');
  const selections = [stored.assignedProdSystems, plan.columns.assignedProdSystems];
  // Show no message if the user has cancelled the case: the user then expects that the request is not sent.
  const isCancelledByUser = ownStatus === CASE_STATUS_CODE.CANCELLED && plan.isOwn('caseStatusID');
  const isRequestRefused =
    !isRequestTaken && !isCancelledByUser && !hasRequestArrived(ownRequest, request, selections);
  const refusedSystems = isRequestRefused ? neededSystems(ownRequest, stored.assignedProdSystems) : [];
  const notTaken: readonly NotTaken[] = [
    ...plan.notTaken,
    ...(refusedSystems.length > 0
      ? [
          {
            name: label('lbl_LB_request'),
            entered: (await nameSystems(userId, refusedSystems)).join(', '),
          },
        ]
      : []),
  ];
  const { po, unplaced } = mergePOs(stored.po ?? '', String(fullCase.po ?? ''), plan.isOwn);
  return {
    plan: { ...plan, notTaken, columns: { ...plan.columns, po } },
    // POs that cannot be saved. If a PO has no company id, the app tells the user that POs are now entered in another
    // way.
    unplacedPOs: hasCompanyPOs
      ? unplaced
      : unplaced.map(({ po: number }) => ({ po: number, companyId: undefined })),
    isUnsent,
    known,
    fullCase,
    request,
    ownRequest: isRequestTaken ? ownRequest : undefined,
    /** True if somebody else has cancelled the case. */
    isCancelled: state.caseStatusID === CASE_STATUS_CODE.CANCELLED && ownStatus !== state.caseStatusID,
  };
}
