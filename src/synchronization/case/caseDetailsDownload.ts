/**
 * Downloads whole cases. All rows of a case are stored in one transaction. The case keeps its download flag until then,
 * so that the next run repeats a failed download.
 */
import { requestsAtOnce } from '../../core/connections.ts';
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

/** To save memory, the download pauses while so many cases are waiting to be stored. */
const casesInMemory = 100;

/**
 * Returns the database steps that replace all rows of a case. `modifiedDate`: the time stamp that the server listed for
 * the case before the download.
 */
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
    // If the user leaves the open case without saving, its usage is restored from a copy. Renew this copy, so that it
    // also contains the units that somebody else has recorded.
    ...(isSameId(id, caseInUse.id()) ? unchangedUsage.steps.renew(userId, id) : []),
    ...caseNotes.steps.update(userId, id, lists.notes),
    ...caseShipmentTracking.steps.saveMultiple(userId, lists.shipments),
    ...caseInventoryItems.steps.deleteItems(userId, id),
    ...caseInventoryItems.steps.saveMultiple(userId, lists.requestedItems),
    ...loanerBankRequest.steps.replaceAccepted(userId, id, reply.loanerBankRequestWS.at(-1)),
    // This must be the last step. It clears the download flag, which is set in the new header row.
    ...caseDetailFull.steps.save(userId, fullCase),
  ];
}

type WantedCase = Pick<CaseSyncState, 'id' | 'modifiedDate' | 'fullRowTime'>;

/** Returns the cases to download, with the time stamps from the server's latest lists. */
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
 * Downloads and stores all cases that are flagged for download, or only `oneCase`, even if it has no flag. Returns the
 * ids that the cases have on this device.
 *
 * - Cases that are unsent, or were saved or opened during the download, are not changed.
 * - If a case cannot be stored, all other cases are still stored.
 * - If the server no longer has a flagged case, the case is deleted from the device.
 * - If the upload of a new case got no answer, the server's copy of this case is not stored. If `oneCase` is the copy,
 *   the id of the new case on this device is returned.
 *
 * `onUpdate` receives the number of stored cases. If a case could not be downloaded, or if `oneCase` could not be
 * stored, the function rejects after all requests have ended.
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

  /** A case in the server's latest lists still exists, even if the case is missing in a reply. */
  const isUnlisted = (id: number) => listedStamps.get(customer, id) === undefined;

  const inUse = caseInUse.get();
  /**
   * True if a download must not replace the case, because the case is open. Exception: a download of only this case
   * (`oneCase`) replaces the case, unless the case was opened during the download.
   */
  const isLeftAlone = (id: Id) => isSameId(id, caseInUse.id()) && !(oneCase && caseInUse.get() === inUse);

  const copies = new Map<number, number>();
  const deleted: number[] = [];

  let arrived: { readonly reply: CaseReply; readonly change: CaseChange }[] = [];
  let storing = Promise.resolve();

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
   * Requests one chunk of cases after another. Several calls of this function run at the same time and share the
   * chunks. Each call ends at its first failure. So a lost connection soon ends all calls, but one bad reply does not.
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
