/**
 * Sends one case to the server, as it is stored in the tables. The case keeps its mark "*" until the server has
 * accepted all parts of the case. So an interrupted upload is repeated later.
 *
 * 1. If the server already has the case, the user's changes are added to the server's version, because the office may
 *    have changed the case.
 * 2. The case is sent. Before a new case is sent, the app asks the server which cases it has at that time. When the
 *    server has accepted the case, the device changes to the server's ids.
 * 3. The other parts are sent, such as the usage. Then the mark is removed.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { failingWith, failureError, withText } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import {
  type AcceptedCase,
  caseSending,
  followNumber,
  type SentCase,
} from '../../database/case/caseSending.ts';
import { caseSignatures, signers } from '../../database/case/caseSignatures.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import { interruptedUsage } from '../../database/usage/interruptedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { methods } from '../methods.ts';
import type { SendingSession } from '../sendingSession.ts';
import { settingsDownloads } from '../settings/settingsDownloads.ts';
import { Silence } from '../silence.ts';
import { storeTimestamp } from '../usage/takeOverUsage.ts';
import { hasUnsentUsage, uploadUsage } from '../usage/usageUpload.ts';
import { sendAttachments } from './caseAttachments.ts';
import { caseDetailService } from './caseDetailsDownload.ts';
import type { CaseReply } from './caseReply.ts';
import type { FindLocked } from './comparedPlans.ts';
import { type HeaderReply, readRefusal } from './headerReply.ts';
import { type KnownPlan, nothingKnown } from './knownPlan.ts';
import { type LoanerBankOrder, planOrder } from './loanerBankOrder.ts';
import {
  findSentCase,
  findTwin,
  hasSentNote,
  mayHideCase,
  mayStillArrive,
  notePosting,
  notePostingEnd,
  requestOthers,
  toSentCase,
} from './lostAnswer.ts';
import { mergeCase } from './mergedCase.ts';
import { refusedChanges } from './refusedChanges.ts';
import { requestCase } from './requestCase.ts';
import { headerValues, readStoredCase, type UploadedCase, withProvider } from './uploadedCase.ts';

export interface Upload {
  readonly session: SendingSession;
  readonly caseId: number;
  /** True for a kit check, which sends the case as unconfirmed. */
  readonly isForCheck: boolean;
  readonly findLocked: FindLocked;
  /** Called as soon as the new ids of the accepted case are stored, before the next database call. */
  readonly onAccepted: (accepted: AcceptedCase) => void;
  /**
   * Called if the server has created the case twice. The upload may already have ended. `twin`: the id of the second
   * copy.
   */
  readonly onTwin: (caseId: number, twin: number) => unknown;
}

export interface UploadOutcome {
  /** `notSent`: the upload has failed and must be repeated. */
  readonly result: 'sent' | 'refused' | 'notSent';
  /** A message for the user, instead of a success message. */
  readonly notice?: NumberedError | undefined;
  /**
   * The used units of a refused case that exist only on this device. The case stays marked as unsent until the user has
   * confirmed the message about these units.
   */
  readonly missing?: readonly UsageRow[];
}

const poorConnection = [1003, 'msgErrorPoorConnection'] as const;

const isNew = ({ id }: UploadedCase) => id < upperBorderId;

/**
 * Checks whether the server has created the case twice. Does nothing after a kit check, because the server's lists
 * contain no unconfirmed cases.
 */
function lookForTwin({ session, isForCheck, onTwin }: Upload, sent: SentCase, caseId: number): void {
  if (isForCheck) return;
  findTwin(session, sent, caseId)
    .then((twin) => twin && onTwin(caseId, twin))
    .catch(log);
}

/**
 * Returns the id with which the case must be sent. If the server has created the case, but the answer was lost, first
 * replaces the local id with the server's id.
 */
async function settleLostAnswer(upload: Upload): Promise<number> {
  const { session, caseId, onAccepted } = upload;
  const { customer, userId } = session;
  const sent = await caseSending.selectSent(userId, caseId);
  if (!upload.isForCheck && (await mayHideCase(session, caseId, sent))) {
    throw failureError(poorConnection, undefined);
  }
  if (!sent) return caseId;
  const id = caseId < upperBorderId ? await findSentCase(session, sent) : caseId;
  if (!id) {
    if (await mayStillArrive(session, caseId, sent)) throw failureError(poorConnection, undefined);
    return caseId;
  }
  const hasNote = sent.notes !== '' && (await hasSentNote(session, id, sent.notes));
  const accepted = { formerId: caseId, caseId: id, notes: hasNote ? sent.notes : '' };
  notePosting(session, id);
  await caseSending.accept(customer, userId, accepted, [], () => onAccepted(accepted));
  if (id !== caseId) lookForTwin(upload, sent, id);
  return id;
}

interface Prepared {
  readonly stored: UploadedCase;
  /** The server's version of the case. Undefined if the case was never posted. */
  readonly present: CaseReply | undefined;
  readonly known: KnownPlan;
  /** Database steps that store the server's changes after the upload. */
  readonly ofServer: Steps;
  readonly notices: readonly string[];
  /** Undefined for a kit check, which requests no kits. */
  readonly order: LoanerBankOrder | undefined;
}

/**
 * Returns the case as it will be sent, merged with the server's version if the case was posted before. Rejects if the
 * server's version cannot be downloaded.
 */
async function prepare(upload: Upload): Promise<Prepared> {
  const { session } = upload;
  const [id, reply] = await failingWith(poorConnection, async () => {
    const caseId = await settleLostAnswer(upload);
    const isUnsent = await unsentFields.select(session.userId, caseId);
    const isOwn = caseId < upperBorderId || isUnsent('isConfirmed');
    if (isOwn) return [caseId, undefined] as const;
    const { customer, userId, sessionId } = session;
    const [present] = await Promise.all([
      requestCase(session, caseId),
      // Update the setting that decides whether a case has one PO, or a separate PO for each company.
      settingsDownloads.defaultManufacturer(customer, userId, sessionId),
    ]);
    return [caseId, present] as const;
  });
  const stored = await readStoredCase(session, id);
  if (!stored) throw new Error(`Case ${id} is not on this device in full.`);
  const { merged, known, steps, notices } = reply
    ? await mergeCase(session, stored, reply, upload.findLocked)
    : { merged: stored, known: nothingKnown, steps: [], notices: [] };
  const accepted = reply?.loanerBankRequestWS.at(-1);
  const order = upload.isForCheck
    ? undefined
    : await planOrder({ stored, merged, known: known.before, accepted });
  return {
    stored: await withProvider(session, { ...merged, loanerBankRequest: order?.request }),
    present: reply,
    known,
    ofServer: steps,
    notices: [...notices, ...(order?.notices ?? [])],
    order,
  };
}

/** Sends the case without the parts that need their own requests. Rejects if the server sends no usable answer. */
async function sendHeader(
  session: SendingSession,
  stored: UploadedCase,
  sent: SentCase,
  { known, notices }: Pick<Prepared, 'known' | 'notices'>,
): Promise<HeaderReply> {
  const { customer, userId } = session;
  const values = await headerValues(session, stored);
  await caseSending.noteSent(customer, userId, stored.id, sent, known.onItsWay, notices);
  notePosting(session, stored.id);
  const answer = await methods.updateCaseHeaderNewV2({ ...values, signal: session.signal });
  const reply = (answer.status === STATUS_CODE.OK ? answer.data : {}) as HeaderReply;
  if (Number(reply.id) >= upperBorderId && !readRefusal(reply)) return reply;
  // If there is no usable answer, keep the record that the case was sent, because the server may have stored the case.
  const isRejected = answer.data !== undefined && (answer.status !== STATUS_CODE.OK || readRefusal(reply));
  if (isRejected) await caseSending.noteSent(customer, userId, stored.id, undefined, known.before);
  if (readRefusal(reply)) return reply;
  await notePostingEnd(session, stored.id, stored.isConfirmed === 0);
  const [number, key] = poorConnection;
  throw new NumberedError(number, message(key), Silence.of(answer));
}

function confirmation({ userId }: Session, caseId: number, reply: HeaderReply): Steps {
  if (!('isConfirmed' in reply)) return [];
  const isConfirmed = reply.isConfirmed === true || reply.isConfirmed === 'true' || reply.isConfirmed === 1;
  return caseDetailFull.steps.updateIsConfirmed(userId, caseId, isConfirmed ? 1 : 0);
}

const unmark = ({ userId }: Pick<Session, 'userId'>, caseId: number, updateDetail: 0 | 1): Steps => [
  ...caseHeaders.steps.updateNoSave(userId, caseId, caseId, ''),
  ...caseHeaders.steps.changeUpdateDetail(userId, caseId, updateDetail),
];

/**
 * Returns the database steps that discard the user's changes. The steps remove the mark, and flag the case for a
 * download that replaces the user's values.
 */
const discardChanges = ({ userId }: Pick<Session, 'userId'>, caseId: number): Steps => [
  ...unmark({ userId }, caseId, 1),
  ...interruptedUsage.steps.removeByCaseId(userId, caseId),
];

/**
 * Discards the user's changes to a refused case. Returns false if the user has changed the case again since the upload.
 */
export const giveUpRefused = ({ customer, userId }: Session, caseId: number): Promise<boolean> =>
  caseSending.end(customer, userId, caseId, discardChanges({ userId }, caseId));

/**
 * Ends the upload of a refused case. Discards the user's changes, unless the case is new or some of its used units
 * exist only on this device.
 */
async function endRefused(
  session: Session,
  stored: UploadedCase,
  present: CaseReply | undefined,
  reply: HeaderReply,
): Promise<UploadOutcome> {
  const { customer, userId } = session;
  const { missing, texts } = present
    ? await refusedChanges(session, stored.id, present)
    : { missing: [], texts: [] };
  const { id } = stored;
  // Keep a new case, because the server may accept the case later.
  const isKept = isNew(stored) || ((await usage.hasOwn(userId, id)) && (!present || missing.length > 0));
  await caseSending.end(customer, userId, id, [
    ...confirmation(session, id, reply),
    ...(isKept ? [] : discardChanges(session, id)),
  ]);
  const refusal = readRefusal(reply)?.notice;
  if (texts.length === 0) return { result: 'refused', notice: refusal, missing };
  const text = texts.join('\n\n');
  return {
    result: 'refused',
    notice: refusal ? withText(refusal, text) : new NumberedError(undefined, text),
    missing,
  };
}

/** Stores that the server has accepted the case. Returns the case with the server's ids. */
async function accept(
  upload: Upload,
  stored: UploadedCase,
  reply: HeaderReply,
  known: KnownPlan,
): Promise<UploadedCase> {
  const { session, onAccepted } = upload;
  const { customer, userId } = session;
  const caseId = Number(reply.id);
  const { physicianID } = stored;
  const isFromRegistry = String(physicianID) === String(stored.nationalProviderId);
  const accepted: AcceptedCase = {
    formerId: stored.id,
    caseId,
    notes: stored.notes ?? '',
    physician: isFromRegistry
      ? { formerId: physicianID, id: reply.physicianID || (physicianID ?? '') }
      : undefined,
  };
  const steps = [
    ...unsentFields.steps.setKnown(userId, caseId, known.accepted),
    ...caseHeaders.steps.updateCustom(userId, caseId, { errorCode: reply.errorCode || 0 }),
    ...caseDetailFull.steps.updateErrorCode(userId, caseId, reply.errorCode || 0),
    // All other cases keep the time stamp that was downloaded with their usage.
    ...(isNew(stored) ? storeTimestamp(userId, caseId, reply.usageTimestamp ?? '') : []),
  ];
  notePosting(session, caseId);
  await caseSending.accept(customer, userId, accepted, steps, () => onAccepted(accepted));
  const manufacturerNumber = followNumber(stored.manufacturerCaseNamedValue, stored.id, caseId);
  return { ...stored, id: caseId, manufacturerCaseNamedValue: manufacturerNumber };
}

/** Rejects if a part of the case cannot be sent. */
export async function uploadCaseDetail(upload: Upload): Promise<UploadOutcome> {
  const { session } = upload;
  const { customer, userId, sessionId, signal } = session;
  if (!(await caseSending.begin(customer, userId, upload.caseId))) return { result: 'sent' };
  const prepared = await prepare(upload);
  // Do not send the note with a kit check. If the user changed the note later, the server would have both versions.
  const stored = upload.isForCheck ? { ...prepared.stored, isConfirmed: 0, notes: '' } : prepared.stored;
  const withUsage = stored.isConfirmed === 1 && (await hasUnsentUsage(userId, stored.id));
  const others = isNew(stored) ? await failingWith(poorConnection, () => requestOthers(session, stored)) : [];
  const posted = toSentCase(stored, others);
  const reply = await sendHeader(session, stored, posted, prepared);
  if (readRefusal(reply)) return endRefused(session, stored, prepared.present, reply);

  const sent = await accept(upload, stored, reply, prepared.known);
  if (isNew(stored)) lookForTwin(upload, posted, sent.id);
  const { id, signatures } = sent;
  const attachments = await sendAttachments(session, sent, isNew(stored));
  if (withUsage && Number(reply.errorCode || 0) !== 0) {
    throw new NumberedError(2199, message('msgErrorOccurredSavingUsageItem'));
  }
  const warning = withUsage ? await uploadUsage(session, id, prepared.present) : undefined;
  const text = (await unsentFields.takeNotices(userId, id)).join('\n\n');
  const isUnchanged = await caseSending.end(customer, userId, id, [
    ...signers
      .filter((signer) => signatures?.[`${signer}SignatureData`])
      .flatMap((signer) =>
        caseSignatures.steps.updateSignatureUrl(userId, id, signer, reply[`${signer}SignatureUrl`] ?? null),
      ),
    ...caseDetailFull.steps.updatePhysicianPreferenceId(userId, id, reply.physicianPreferenceId ?? ''),
    ...prepared.ofServer,
    ...(prepared.order?.steps(id) ?? []),
    ...attachments,
    ...confirmation(session, id, reply),
    ...unmark(session, id, withUsage || !isNew(stored) ? 1 : 0),
  ]);
  if (withUsage) {
    methods.cleanUpCaseOrders({ customer, sessionId, caseId: id }).catch(log);
    if (isUnchanged) await caseDetailService(customer, userId, sessionId, undefined, id, signal).catch(log);
  }
  if (!text) return { result: 'sent', notice: warning };
  return { result: 'sent', notice: warning ? withText(warning, text) : new NumberedError(undefined, text) };
}
