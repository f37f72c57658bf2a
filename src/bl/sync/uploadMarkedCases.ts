/** Sends every case that the server does not have as it is on the device, before the server's cases are downloaded. */
import { failureError } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseInUse } from '../../database/case/caseInUse.ts';
import { keptCases } from '../../database/case/keptCases.ts';
import { preferenceWishes } from '../../database/case/preferenceWishes.ts';
import type { UnreadNotice } from '../../database/case/unreadNotices.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { caseSyncStates } from '../../database/sync/caseSyncStates.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { DeletedCase, requestCase } from '../../synchronization/case/requestCase.ts';
import { EndedSession } from '../../synchronization/endedSession.ts';
import { Silence } from '../../synchronization/silence.ts';
import { invalidCatalogText, validateUsageCatalogNumber } from '../../synchronization/usage/catalogCheck.ts';
import { casesOnTheirWay, type SendOutcome } from '../case/casesOnTheirWay.ts';
import { noteDeletedCases } from '../case/deletedCases.ts';
import { sendCase } from '../case/sendCase.ts';
import { isOnline } from '../connectivity.ts';
import { oneNotice, partOf } from '../unreadNotices.ts';

/** For a case that is not open. `notice`: what its user is to read of it. */
export async function uploadCase(session: Session, caseId: number): Promise<SendOutcome> {
  let rejected: string[];
  try {
    rejected = await validateUsageCatalogNumber(session, caseId);
  } catch (error) {
    const failure = failureError([1003, 'msgErrorPoorConnection'], error);
    if (caseId < upperBorderId || Silence.isBehind(error))
      return { result: 'notSent', notice: failure, caseId };
    // The server may refuse to speak of a case that it does not have any more.
    const notice = await requestCase(session, caseId).then(
      () => failure,
      (reason: unknown) =>
        reason instanceof DeletedCase || reason instanceof EndedSession ? reason : failure,
    );
    return { result: 'notSent', notice, caseId };
  }
  if (rejected.length > 0) {
    return { result: 'notSent', notice: new NumberedError(2200, invalidCatalogText(rejected)), caseId };
  }
  return sendCase(session, caseId);
}

/** By session and case. */
const tried = new Set<string>();

/** A sync of this session has sent the case, or its user knows why not. */
export const wasTried = ({ sessionId }: Session, caseId: number): boolean =>
  tried.has(`${sessionId}/${caseId}`);

/**
 * Resolves with one message for all cases that were not sent, or not as the user had them. A case that the server
 * rejects every time does not keep the others back. Once a request gets no answer at all, the rest wait for the next
 * sync. A case that the company has deleted is left to `askAboutDeletedCases`. `onNews` is called after each case.
 */
export async function uploadMarkedCases(
  session: Session,
  onNews: () => unknown = () => undefined,
): Promise<NumberedError | undefined> {
  if (!isOnline()) return undefined;
  const notices: UnreadNotice[] = [];
  const deleted: number[] = [];
  const states = await caseSyncStates.select(session.userId);
  const wishes = await preferenceWishes.selectAll(session.userId);
  const ids = states.filter(({ isUnsent }) => isUnsent).map(({ id }) => id);
  const { customer, userId, sessionId } = session;
  for (const id of new Set([...ids, ...wishes.map(({ caseId }) => caseId)])) {
    requireOpen(customer);
    if (id >= upperBorderId && !(await caseDetailFull.select(userId, id))) {
      // A purge or an update of the app has taken the case, but not the card that is to be made of it.
      await caseDetailService(customer, userId, sessionId, undefined, id).catch(log);
    }
    // Stored only to ask whether its kits are free.
    if (!(await caseDetailFull.select(session.userId, id))) continue;
    // The next save or sync sends it. Whoever has begun a send hears what becomes of it.
    if (caseInUse.id() === id || casesOnTheirWay.has(session, id)) continue;
    const { result, notice, caseId } = await uploadCase(session, id);
    tried.add(`${sessionId}/${caseId}`);
    onNews();
    if (notice instanceof DeletedCase) {
      if (!(await keptCases.has(userId, id))) deleted.push(id);
    } else if (notice) notices.push(partOf(notice, caseId, result === 'notSent'));
    if (Silence.isBehind(notice) || notice instanceof EndedSession) break;
  }
  noteDeletedCases(session, deleted);
  return oneNotice(notices);
}
