/** Sends one case, whoever asks: the Save button, a Case Sync, the sync after a sign-in. */
import { failureError, withText } from '../../core/failures.ts';
import { isSameId } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseInUse } from '../../database/case/caseInUse.ts';
import { type AcceptedCase, followNumber } from '../../database/case/caseSending.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { watchSleep } from '../../platform/sleep.ts';
import { type UploadOutcome, uploadCaseDetail } from '../../synchronization/case/caseUpload.ts';
import { requireSession } from '../../synchronization/endedSession.ts';
import { Silence } from '../../synchronization/silence.ts';
import { onScreen } from '../onScreen.ts';
import { casesOnTheirWay, type SendOutcome } from './casesOnTheirWay.ts';
import { findLocked } from './lockedFields.ts';
import { createPreferenceCard, RefusedCard } from './newPreferenceCard.ts';
import { correctRecord, type Named, noChoice, type OpenCase } from './openCase.ts';
import { packNotes } from './recordFields.ts';
import { askAboutRefusedUnits } from './refusedUnits.ts';

/** The open case goes by the server's ids too, and its note is with the server. */
function follow(openCase: OpenCase | undefined, userId: Session['userId'], accepted: AcceptedCase): void {
  const { formerId, caseId, notes, physician } = accepted;
  if (openCase?.id !== Number(formerId) || !isSameId(openCase.userId, userId)) return;
  openCase.id = caseId;
  correctRecord(openCase, (record) => ({
    ...record,
    notes: packNotes(record.notes) === notes ? '' : record.notes,
    physician:
      physician && isSameId(record.physician.id, physician.formerId)
        ? { ...record.physician, id: physician.id }
        : record.physician,
    manufacturerCaseId: followNumber(record.manufacturerCaseId, formerId, caseId),
  }));
}

/** The card that was made of the case is the one that it follows. None is to be made any more. */
function followCard(
  openCase: OpenCase | undefined,
  userId: Session['userId'],
  caseId: number,
  card: Named,
): void {
  if (openCase?.id !== caseId || !isSameId(openCase.userId, userId)) return;
  const preference = card.id ? { preference: card } : {};
  correctRecord(openCase, (record) => ({
    ...record,
    ...preference,
    createPreference: 'No',
    newPreferenceName: '',
  }));
}

interface SendRequest {
  /** The server keeps a new case out of all lists, and only tells whether its kits are free. */
  readonly isForCheck?: boolean;
  /** The case as it lies open, if whoever asks has it. */
  readonly openCase?: OpenCase;
  /** Resolves when the people of the case are on the device. */
  readonly onAccepted?: (accepted: AcceptedCase) => Promise<unknown>;
}

/** The server does not have the case itself, or lacks its photos. */
export const isAboutCase = ({ number = 0 }: NumberedError): boolean => [1003, 1075, 1076].includes(number);

/** The case is on the device, and no more. */
export const notSent = (cause: unknown) => failureError([1081, 'msgErrorConnectionIssue'], cause);

/** Never rejects: what went wrong is the outcome's notice. */
export async function sendCase(
  user: Session,
  caseId: number,
  { isForCheck = false, openCase, onAccepted }: SendRequest = {},
): Promise<SendOutcome> {
  const earlier = casesOnTheirWay.outcomeOf(user, caseId);
  if (earlier) return earlier;
  // Only its own page sends a case that is open, and lets nobody change it meanwhile.
  if (!openCase && caseInUse.id() === caseId) return { result: 'notSent', caseId };

  const end = new AbortController();
  const session = { ...user, signal: end.signal };
  const ids = [caseId];
  let people: Promise<unknown> = Promise.resolve();
  const upload = () =>
    uploadCaseDetail({
      session,
      caseId: ids[0] ?? caseId,
      isForCheck,
      findLocked,
      onAccepted(accepted) {
        ids.unshift(accepted.caseId);
        casesOnTheirWay.add(user, accepted.caseId, sending);
        follow(openCase, session.userId, accepted);
        people = onAccepted?.(accepted) ?? people;
        people.catch(() => undefined);
      },
      onTwin(id, twin) {
        return onScreen.notice.raise(
          new NumberedError(undefined, message('msgCaseIsThereTwice', id, twin)),
          session,
        );
      },
    });

  /** What a phone has broken off goes on when the user is back. The second try finds out what has arrived. */
  async function uploadOverSleep(): Promise<UploadOutcome> {
    const isOverSleep = watchSleep();
    try {
      return await upload();
    } catch (error) {
      if (!end.signal.aborted && Silence.isBehind(error) && (await isOverSleep())) return upload();
      throw error;
    }
  }

  async function makeCard(outcome: UploadOutcome): Promise<UploadOutcome> {
    if (outcome.result !== 'sent' || isForCheck) return outcome;
    const [id = caseId] = ids;
    const followIt = (card: Named) => followCard(openCase, session.userId, id, card);
    try {
      const card = await createPreferenceCard(session, id, people);
      if (card) followIt(card.preference);
      return outcome;
    } catch (error) {
      const notice = failureError([1010, 'msgErrorPhysPrefsFailure'], error);
      // It is not asked for again, so this is heard now or never.
      if ((error as Error).cause instanceof RefusedCard) followIt(noChoice);
      return { ...outcome, notice: outcome.notice ? withText(outcome.notice, notice.text) : notice };
    }
  }

  /** What was refused for no other reason waits until its user has signed in again. */
  async function explain(outcome: UploadOutcome): Promise<UploadOutcome> {
    if (outcome.result !== 'notSent' || Silence.isBehind(outcome.notice)) return outcome;
    return requireSession(session).then(
      () => outcome,
      (notice: NumberedError) => ({ ...outcome, notice }),
    );
  }

  /** Where only the usage was not sent, all that is to be read of the case is true by now. */
  async function tellAtOnce(outcome: UploadOutcome): Promise<UploadOutcome> {
    const { result, notice } = outcome;
    const isTrue = result === 'notSent' && notice && ids.length > 1 && !isAboutCase(notice);
    if (!isTrue || end.signal.aborted) return outcome;
    const notices = await unsentFields.takeNotices(user.userId, ids[0] ?? caseId).catch(() => []);
    return { ...outcome, notice: notices.length > 0 ? withText(notice, notices.join('\n\n')) : notice };
  }

  const outcome = uploadOverSleep()
    .catch((cause): UploadOutcome => {
      const notice = cause instanceof NumberedError ? cause : notSent(cause);
      return { result: 'notSent', notice };
    })
    .then(explain)
    .then(tellAtOnce)
    .then(makeCard)
    .then(({ result, notice, missing = [] }): SendOutcome => {
      askAboutRefusedUnits(session, ids[0] ?? caseId, missing).catch(log);
      // Whoever has ended it need not hear that.
      const isEnded = end.signal.aborted && result === 'notSent';
      return { result, notice: isEnded ? undefined : notice, caseId: ids[0] ?? caseId };
    })
    .finally(() => casesOnTheirWay.remove(user, ids));
  const sending = { outcome, end };
  casesOnTheirWay.add(user, caseId, sending);
  return outcome;
}
