/** Sends one case to the server, for the Save button and for every sync. */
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

/** Sets the server's ids in the open case, and removes the note that was sent. */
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

/** Enters the new preference card in the open case, and removes the user's wish to create a card. */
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
  /** True if the case is sent only for a kit check. A new case then does not appear in the server's lists. */
  readonly isForCheck?: boolean;
  /** Undefined if the case to send is not open. */
  readonly openCase?: OpenCase;
  /** The returned promise must resolve when the new lists of people are on the device. */
  readonly onAccepted?: (accepted: AcceptedCase) => Promise<unknown>;
}

/** True if the server has not accepted the case or its attachments. Errors about used units have other numbers. */
export const isAboutCase = ({ number = 0 }: NumberedError): boolean => [1003, 1075, 1076].includes(number);

/** Returns the error for a case that is stored on the device, but was not sent. */
export const notSent = (cause: unknown) => failureError([1081, 'msgErrorConnectionIssue'], cause);

/** Never rejects. If something fails, the outcome contains a message for the user. */
export async function sendCase(
  user: Session,
  caseId: number,
  { isForCheck = false, openCase, onAccepted }: SendRequest = {},
): Promise<SendOutcome> {
  const earlier = casesOnTheirWay.outcomeOf(user, caseId);
  if (earlier) return earlier;
  // An open case can only be sent by its own page, which prevents that the user changes the case during the send.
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

  /**
   * If the phone has interrupted the upload, repeats it when the user returns to the app. `upload` first finds out what
   * the server has received.
   */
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
      // Remove the refused card from the case, so that this message is shown only once.
      if ((error as Error).cause instanceof RefusedCard) followIt(noChoice);
      return { ...outcome, notice: outcome.notice ? withText(outcome.notice, notice.text) : notice };
    }
  }

  /** If the session has ended, returns a message that asks the user to sign in again. */
  async function explain(outcome: UploadOutcome): Promise<UploadOutcome> {
    if (outcome.result !== 'notSent' || Silence.isBehind(outcome.notice)) return outcome;
    return requireSession(session).then(
      () => outcome,
      (notice: NumberedError) => ({ ...outcome, notice }),
    );
  }

  /**
   * If the server has accepted the case but not its usage, adds the stored messages about the case to the notice. If
   * everything is accepted, `uploadCaseDetail` does this itself.
   */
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
      // Show no message if the app itself has cancelled the send.
      const isEnded = end.signal.aborted && result === 'notSent';
      return { result, notice: isEnded ? undefined : notice, caseId: ids[0] ?? caseId };
    })
    .finally(() => casesOnTheirWay.remove(user, ids));
  const sending = { outcome, end };
  casesOnTheirWay.add(user, caseId, sending);
  return outcome;
}
