/**
 * Sends one case, whoever asks: the Save button, a Case Sync, the sync after a sign-in. A case is sent once at a time.
 * Who asks meanwhile waits, and then sends only what has been changed since. A server that never answers the first one
 * must not hold up every sync and sign-in that follows, so the wait has an end; the case then keeps its mark.
 */
import { failureError, withText } from '../../core/failures.ts';
import { isSameId } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { within } from '../../core/timeLimit.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import type { AcceptedCase } from '../../database/case/caseSending.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { watchSleep } from '../../platform/sleep.ts';
import { type UploadOutcome, uploadCaseDetail } from '../../synchronization/case/caseUpload.ts';
import { requireSession } from '../../synchronization/endedSession.ts';
import { Silence } from '../../synchronization/silence.ts';
import { onScreen } from '../onScreen.ts';
import { findLocked } from './lockedFields.ts';
import { createPreferenceCard, RefusedCard } from './newPreferenceCard.ts';
import { correctRecord, currentCase, type Named, noChoice, type OpenCase } from './openCase.ts';
import { packNotes } from './recordFields.ts';
import { askAboutRefusedUnits } from './refusedUnits.ts';

export interface SendOutcome extends UploadOutcome {
  /** The server's, once it has the case. */
  readonly caseId: number;
}

/** Milliseconds. */
const patience = 30_000;

const sends = new Map<string, Promise<SendOutcome>>();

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
    manufacturerCaseId:
      record.manufacturerCaseId === String(formerId) ? String(caseId) : record.manufacturerCaseId,
  }));
  // Units that he has recorded since the save go along, and he may still drop them.
  if (openCase.updateUsages) {
    executeTransaction('customer', caseHeaders.steps.updateNoSave(userId, caseId, caseId, '*')).catch(log);
  }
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
  /** The usage goes along even when the server has accepted every line that there is. */
  readonly withUsage: boolean;
  /** The server keeps a new case out of all lists, and only tells whether its kits are free. */
  readonly isForCheck?: boolean;
  /** Nobody waits for it: it can follow an earlier one that takes its time. */
  readonly isInBackground?: boolean;
  /** The case as it lies open, if whoever asks has it. */
  readonly openCase?: OpenCase;
  /** Resolves when the people of the case are on the device. */
  readonly onAccepted?: (accepted: AcceptedCase) => Promise<unknown>;
}

/** Whoever has begun the earlier one hears what becomes of it. */
export class StillSending extends Error {}

const connectionIssue = (cause: unknown) => failureError([1081, 'msgErrorConnectionIssue'], cause);

/** Never rejects: what went wrong is the outcome's notice. */
export async function sendCase(session: Session, caseId: number, request: SendRequest): Promise<SendOutcome> {
  const key = (id: number) => `${session.customer}/${session.userId}/${id}`;
  const earlier = sends.get(key(caseId));
  if (earlier) {
    const ended = await (request.isInBackground ? earlier : within(patience, earlier).catch(() => undefined));
    if (ended) return sendCase(session, ended.caseId, request);
    return { result: 'notSent', notice: connectionIssue(new StillSending()), caseId };
  }

  const { withUsage, isForCheck = false, openCase, onAccepted } = request;
  const ids = [caseId];
  const openCases = () => new Set([openCase, currentCase.get()]);
  let people: Promise<unknown> = Promise.resolve();
  const upload = () =>
    uploadCaseDetail({
      session,
      caseId: ids[0] ?? caseId,
      withUsage,
      isForCheck,
      findLocked,
      onAccepted(accepted) {
        ids.unshift(accepted.caseId);
        sends.set(key(accepted.caseId), send);
        for (const one of openCases()) follow(one, session.userId, accepted);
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
      if (Silence.isBehind(error) && (await isOverSleep())) return upload();
      throw error;
    }
  }

  async function makeCard(outcome: UploadOutcome): Promise<UploadOutcome> {
    if (outcome.result !== 'sent' || isForCheck) return outcome;
    const [id = caseId] = ids;
    const followIt = (card: Named) => {
      for (const one of openCases()) followCard(one, session.userId, id, card);
    };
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

  const send = uploadOverSleep()
    .catch((cause): UploadOutcome => {
      const notice = cause instanceof NumberedError ? cause : connectionIssue(cause);
      return { result: 'notSent', notice };
    })
    .then(explain)
    .then(makeCard)
    .then((outcome) => {
      askAboutRefusedUnits(session, ids[0] ?? caseId, outcome.missing ?? []).catch(log);
      return outcome;
    })
    .then((outcome) => ({ ...outcome, caseId: ids[0] ?? caseId }))
    .finally(() => {
      for (const id of ids) sends.delete(key(id));
    });
  sends.set(key(caseId), send);
  return send;
}
