/** Sends the unsent cases. Each sync does this before it downloads cases. */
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

/**
 * Sends a case that is not open, unless its usage contains catalog numbers that the server rejects. The `notice` in the
 * result is a message for the user.
 */
export async function uploadCase(session: Session, caseId: number): Promise<SendOutcome> {
  let rejected: string[];
  try {
    rejected = await validateUsageCatalogNumber(session, caseId);
  } catch (error) {
    const failure = failureError([1003, 'msgErrorPoorConnection'], error);
    if (caseId < upperBorderId || Silence.isBehind(error))
      return { result: 'notSent', notice: failure, caseId };
    // The check also fails if the company has deleted the case. Request the case to find that out.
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

/** The session ids and case ids of the cases that a sync has tried to send. */
const tried = new Set<string>();

/** True if a sync of this session has sent the case, or has told the user why the case cannot be sent. */
export const wasTried = ({ sessionId }: Session, caseId: number): boolean =>
  tried.has(`${sessionId}/${caseId}`);

/**
 * Sends all unsent cases one after another, and calls `onNews` after each case. Resolves with one message about all
 * cases that were not sent, or that the server has accepted only in part.
 *
 * - If the server rejects a case, the other cases are sent nevertheless.
 * - If the server does not answer, or the session has ended, the other cases wait for the next sync.
 * - If the company has deleted a case, `askAboutDeletedCases` asks the user later.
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
      // The case was deleted from the device, but the user still wants a preference card from the case. So download the
      // case again.
      await caseDetailService(customer, userId, sessionId, undefined, id).catch(log);
    }
    // Skip cases that are stored only for a kit check.
    if (!(await caseDetailFull.select(session.userId, id))) continue;
    // Skip the open case, which the next save or sync sends, and cases that are already being sent.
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
