/**
 * Downloads whole cases. Each case is stored in one transaction over all its tables, so the device has either the old
 * case or the new one. A case keeps its download flag until it is stored, so the next run fetches it after a failure.
 */
import { type Id, isSameId } from '../../core/id.ts';
import { inParts } from '../../core/lists.ts';
import { log } from '../../core/log.ts';
import { assignedKits } from '../../database/case/assignedKits.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseInUse } from '../../database/case/caseInUse.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import { caseNotes } from '../../database/case/caseNotes.ts';
import { caseShipmentTracking } from '../../database/case/caseShipmentTracking.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { caseSignatures } from '../../database/case/caseSignatures.ts';
import { removeCases } from '../../database/case/deleteCases.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { isRefusal } from '../../database/DatabaseError.ts';
import { settings } from '../../database/settings/settings.ts';
import type { Steps } from '../../database/steps.ts';
import { type CaseSyncState, caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { type CaseChange, changeUnlessUnsent } from '../../database/sync/changeUnlessUnsent.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import { requestList } from '../download.ts';
import { requireSession } from '../endedSession.ts';
import { mapCase } from './caseMapping.ts';
import type { CaseReply } from './caseReply.ts';
import { listedStamps } from './listedStamps.ts';
import { ownCases } from './lostAnswer.ts';
import { DeletedCase, missingCases } from './requestCase.ts';

const casesInRequest = 10;

/** The number of requests that a browser sends to one host at a time. More would wait while their timeouts run. */
const requestsAtOnce = 6;

/** The number of downloaded cases waiting to be stored at which the download pauses. */
const casesInMemory = 100;

/** `modifiedDate` is the time of the last change on the server that the reply certainly contains. */
function storingSteps(userId: Id, reply: CaseReply, modifiedDate: string, hasCompanyPOs: boolean): Steps {
  const { header, fullCase, ...lists } = mapCase(reply, hasCompanyPOs);
  const entity = reply.caseServiceEntityWS;
  const { id } = entity;
  return [
    ...caseHeaders.steps.insert(userId, { ...header, modifiedDate }),
    ...caseHeaders.steps.updateImageCount(userId, id, entity.imageCount),
    ...caseSignatures.steps.saveSignaturePath(
      userId,
      id,
      entity.accountSignatureUrl,
      entity.accountSigneeName,
      entity.salesRepSignatureUrl,
      entity.salesSigneeRepName,
    ),
    ...caseShippingInstructions.steps.updateMultiple(userId, id, reply.caseShippingInstructionsWS),
    ...assignedKits.steps.removeAll(userId, id),
    ...assignedKits.steps.saveMultiple(userId, id, lists.kits),
    ...usage.steps.removeByCaseId(userId, id),
    ...usage.steps.saveMultiple(userId, id, lists.usage, 1),
    // Leaving the case without saving restores this copy. An old one would lack units that a colleague has recorded.
    ...(isSameId(id, caseInUse.id()) ? unchangedUsage.steps.renew(userId, id) : []),
    ...caseNotes.steps.update(userId, id, lists.notes),
    ...caseShipmentTracking.steps.saveMultiple(userId, lists.shipments),
    ...caseInventoryItems.steps.deleteItems(userId, id),
    ...caseInventoryItems.steps.saveMultiple(userId, lists.requestedItems),
    ...loanerBankRequest.steps.replaceAccepted(userId, id, reply.loanerBankRequestWS.at(-1)),
    // Must be the last step, because it clears the header's download flag.
    ...caseDetailFull.steps.save(userId, fullCase),
  ];
}

type WantedCase = Pick<CaseSyncState, 'id' | 'modifiedDate' | 'fullRowTime'>;

/**
 * Returns the cases to download, with the time stamps that the server listed before. If a case changes during the
 * download, the next list has a newer time stamp, and the case is downloaded again.
 */
async function wantedCases(customer: string, userId: Id, oneCase: Id | undefined): Promise<WantedCase[]> {
  const notHere = { id: Number(oneCase), modifiedDate: '', fullRowTime: null };
  const wanted = oneCase
    ? [(await caseSyncStates.selectOne(userId, oneCase)) ?? notHere]
    : (await caseSyncStates.select(userId)).filter(
        ({ updateDetail, isUnsent }) => updateDetail === 1 && !isUnsent,
      );
  return wanted.map((state) => ({
    ...state,
    modifiedDate: listedStamps.get(customer, state.id) ?? state.modifiedDate,
  }));
}

/**
 * Downloads the cases that are flagged for download, or only `oneCase`, flagged or not. Returns their ids on the
 * device. If `oneCase` is the server's copy of a new case whose upload got no answer, that is the id of the new case.
 *
 * - Cases that are unsent, or were saved or opened during the download, are not changed.
 * - A case that cannot be stored keeps its flag, and the others are stored nevertheless.
 * - A flagged case that the server no longer has is deleted.
 *
 * `onUpdate` receives the number of cases processed so far. Rejects, after all requests have ended, if a case could not
 * be downloaded or if `oneCase` could not be stored.
 */
export async function caseDetailService(
  customer: string,
  userId: Id,
  sessionId: string,
  onUpdate?: (count: number) => void,
  oneCase?: Id,
  signal?: AbortSignal,
): Promise<number[]> {
  const [wanted, hasCompanyPOs] = await Promise.all([
    wantedCases(customer, userId, oneCase),
    settings.selectManufacturerBusinessIO(userId),
  ]);
  const states = new Map(wanted.map((state) => [state.id, state]));
  const ids = [...states.keys()];
  const failures: unknown[] = [];
  let count = 0;

  function noteUnfit(error: unknown): void {
    log('A case cannot be stored.', error);
    if (oneCase) failures.push(error);
  }

  function toChange(reply: CaseReply): typeof arrived {
    try {
      const id = Number(reply.caseServiceEntityWS.id);
      const { modifiedDate = '', fullRowTime } = states.get(id) ?? {};
      const steps = storingSteps(userId, reply, modifiedDate, hasCompanyPOs);
      return [{ reply, change: { id, fullRowTime, steps } }];
    } catch (error) {
      noteUnfit(error);
      return [];
    }
  }

  /** True if no list contains the case. A case that is listed but not sent still exists: the server has only failed. */
  const isUnlisted = (id: number) => listedStamps.get(customer, id) === undefined;

  const inUse = caseInUse.get();
  /**
   * True for the open case, because the user relies on what the page shows. Only that page itself may replace the case,
   * by asking for it as `oneCase`.
   */
  const isLeftAlone = (id: Id) => isSameId(id, caseInUse.id()) && !(oneCase && caseInUse.get() === inUse);

  const copies = new Map<number, number>();
  const deleted: number[] = [];

  let arrived: { readonly reply: CaseReply; readonly change: CaseChange }[] = [];
  let storing = Promise.resolve();

  /** Stores all cases that have arrived, in one transaction. Cases that arrive meanwhile are stored in the next one. */
  async function storeArrived(): Promise<void> {
    const all = arrived;
    arrived = [];
    if (all.length === 0) return;
    try {
      requireOpen(customer);
      const ownCase = await ownCases(userId);
      const cases = all.flatMap(({ reply, change }) => {
        const own = ownCase(reply);
        if (own === undefined) return change;
        copies.set(Number(change.id), own);
        return [];
      });
      const failed = await changeUnlessUnsent(userId, cases, isLeftAlone);
      for (const error of failed) isRefusal(error) ? noteUnfit(error) : failures.push(error);
      for (let stored = cases.length - failed.length; stored > 0; stored--) onUpdate?.(++count);
    } catch (error) {
      failures.push(error);
    }
  }

  const chunks = inParts(ids, casesInRequest).values();

  /**
   * Sends one request after another. Several of these loops run at the same time, and each ends at its first failure.
   * So one bad reply does not stop the other loops, and a lost connection is not tried again for every case.
   */
  async function downloadChunks(): Promise<void> {
    try {
      for (const chunk of chunks) {
        const values = { customer, sessionId, caseId: chunk.join(','), signal };
        const replies = await requestList<CaseReply>('getCaseService', values);
        const missing = missingCases(chunk, replies).filter(isUnlisted);
        if (missing.length > 0) await requireSession({ customer, sessionId });
        if (oneCase && missing.length > 0) throw new DeletedCase();
        deleted.push(...missing);
        arrived.push(...replies.flatMap(toChange));
        storing = storing.then(storeArrived);
        if (arrived.length >= casesInMemory) await storing;
      }
    } catch (error) {
      failures.push(error);
    }
  }

  await Promise.all(Array.from({ length: requestsAtOnce }, downloadChunks));
  await storing;
  if (deleted.length > 0) {
    requireOpen(customer);
    await removeCases(userId, deleted);
  }
  if (failures.length > 0) throw failures[0];
  if (oneCase) return ids.map((id) => copies.get(id) ?? id);
  return ids.filter((id) => !copies.has(id) && !deleted.includes(id));
}
