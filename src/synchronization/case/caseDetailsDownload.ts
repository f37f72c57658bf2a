/**
 * The download of whole cases. A case is stored in one transaction over all its tables, so the device holds either
 * the old case or the new one. Until then it keeps its flag, and the next run fetches it.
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

/** What a browser sends to one host at a time. More would only wait, with the time for their replies running. */
const requestsAtOnce = 6;

/** With so many still to be stored, no more are asked for. */
const casesInMemory = 100;

/** `modifiedDate` is the server's last change that the reply is sure to contain. */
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
    // Or going back without saving would take away what a colleague has recorded.
    ...(isSameId(id, caseInUse.id()) ? unchangedUsage.steps.renew(userId, id) : []),
    ...caseNotes.steps.update(userId, id, lists.notes),
    ...caseShipmentTracking.steps.saveMultiple(userId, lists.shipments),
    ...caseInventoryItems.steps.deleteItems(userId, id),
    ...caseInventoryItems.steps.saveMultiple(userId, lists.requestedItems),
    ...loanerBankRequest.steps.replaceAccepted(userId, id, reply.loanerBankRequestWS.at(-1)),
    // Last, since it takes away the header's flag.
    ...caseDetailFull.steps.save(userId, fullCase),
  ];
}

type WantedCase = Pick<CaseSyncState, 'id' | 'modifiedDate' | 'fullRowTime'>;

/** With the last stamps that were listed before the server is asked: what it changes from now on is found later. */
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
 * Downloads the user's cases that are flagged for it, or `oneCase` whether flagged or not, and resolves with their ids
 * on the device: the server's copy of a new case whose posting was not answered is that case. A case that is unsent, or
 * was saved or opened here meanwhile, stays as it is, and so does one of which the server sends what cannot be stored: it
 * keeps its flag, and must not keep the user from all the others. A flagged case that the server does not have any more goes.
 * `onUpdate` is told how many cases have been dealt with. Rejects,
 * once nothing is under way any more, when a case could not be had, or when `oneCase` cannot be stored; the others are
 * stored all the same.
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

  /** A server that lists a case and does not send it has merely failed. */
  const isUnlisted = (id: number) => listedStamps.get(customer, id) === undefined;

  const inUse = caseInUse.get();
  /** Its user counts on what he sees. Only its own page asks for an open case. */
  const isLeftAlone = (id: Id) => isSameId(id, caseInUse.id()) && !(oneCase && caseInUse.get() === inUse);

  const copies = new Map<number, number>();
  const deleted: number[] = [];

  let arrived: { readonly reply: CaseReply; readonly change: CaseChange }[] = [];
  let storing = Promise.resolve();

  /** What comes in while other cases are being written shares the next transaction. */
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
   * One of the lines in which the requests go out. It ends with its first failure: so a reply that cannot be had
   * doesn't keep the other cases away, and a dead connection is not tried for every case.
   */
  async function downloadInLine(): Promise<void> {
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

  await Promise.all(Array.from({ length: requestsAtOnce }, downloadInLine));
  await storing;
  if (deleted.length > 0) {
    requireOpen(customer);
    await removeCases(userId, deleted);
  }
  if (failures.length > 0) throw failures[0];
  if (oneCase) return ids.map((id) => copies.get(id) ?? id);
  return ids.filter((id) => !copies.has(id) && !deleted.includes(id));
}
