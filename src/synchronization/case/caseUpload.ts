/**
 * Sends one case, from what is stored of it. It keeps its mark "*" until the server has accepted all of it, so wherever
 * this is cut off, the case is sent again.
 *
 * It reads the tables, never a page. A case that the server knows is first asked for, and only what the user has
 * changed is put over it, as far as the case still takes it: the company goes on planning meanwhile. Then the case goes
 * by the server's ids, and once everything that hangs on it is accepted too, it loses its mark.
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
  toSentCase,
} from './lostAnswer.ts';
import { mergeCase } from './mergedCase.ts';
import { refusedChanges } from './refusedChanges.ts';
import { requestCase } from './requestCase.ts';
import { headerValues, readStoredCase, type UploadedCase, withProvider } from './uploadedCase.ts';

export interface Upload {
  readonly session: SendingSession;
  readonly caseId: number;
  /** The case goes as not confirmed. On this device it stays confirmed until the server has it, and can't get lost. */
  readonly isForCheck: boolean;
  /** The rules of the pages, which say what a case takes. */
  readonly findLocked: FindLocked;
  /** Called when the server has the case and the tables its ids, before anything else can change there. */
  readonly onAccepted: (accepted: AcceptedCase) => void;
  /** Called, perhaps after the upload, when a posted case is there a second time, under that number. */
  readonly onTwin: (caseId: number, twin: number) => unknown;
}

export interface UploadOutcome {
  /**
   * `sent`: the server has everything. `refused`: it keeps its own values. `notSent`: something went wrong on the way,
   * and the case is still to be sent.
   */
  readonly result: 'sent' | 'refused' | 'notSent';
  /** What the user is to read, in the place of any word of success. */
  readonly notice?: NumberedError | undefined;
  /** Of a refused case: units that only this device has. Until their user has confirmed that, the case keeps its mark. */
  readonly missing?: readonly UsageRow[];
}

const poorConnection = [1003, 'msgErrorPoorConnection'] as const;

const isNew = ({ id }: UploadedCase) => id < upperBorderId;

/** Nobody waits for it. What is only asked about its kits is in no list. */
function lookForTwin({ session, isForCheck, onTwin }: Upload, sent: SentCase, caseId: number): void {
  if (isForCheck) return;
  findTwin(session, sent, caseId)
    .then((twin) => twin && onTwin(caseId, twin))
    .catch(log);
}

/** Its number, which may be a new one: when an earlier answer was lost, this first finds out what the server has of it. */
async function settleLostAnswer(upload: Upload): Promise<number> {
  const { session, caseId, onAccepted } = upload;
  const { customer, userId } = session;
  if (!upload.isForCheck && mayHideCase(session, caseId)) throw failureError(poorConnection, undefined);
  const sent = await caseSending.selectSent(userId, caseId);
  if (!sent) return caseId;
  const id = caseId < upperBorderId ? await findSentCase(session, sent) : caseId;
  if (!id) {
    if (await mayStillArrive(session, caseId, sent)) throw failureError(poorConnection, undefined);
    return caseId;
  }
  const hasNote = sent.notes !== '' && (await hasSentNote(session, id, sent.notes));
  const accepted = { formerId: caseId, caseId: id, notes: hasNote ? sent.notes : '' };
  await caseSending.accept(customer, userId, accepted, [], () => onAccepted(accepted));
  if (id !== caseId) lookForTwin(upload, sent, id);
  return id;
}

interface Prepared {
  readonly stored: UploadedCase;
  /** As the server had it; nothing for a case that is still to be posted. */
  readonly present: CaseReply | undefined;
  readonly known: KnownPlan;
  /** What the device takes over from the server once all is sent. */
  readonly ofServer: Steps;
  readonly notices: readonly string[];
  /** Of the loaner bank nothing is asked together with the question whether kits are free. */
  readonly order: LoanerBankOrder | undefined;
}

/**
 * The case as it is to be sent. Without the server's present values a known case is not sent at all. One that is still to
 * be posted has been nobody else's to change, and in no list.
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
      // By this the case has one PO, or one for each company.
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

/** Rejects when there is no answer that could be used. */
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
  // Nobody knows whether the server has the case when nothing, or no id, has come back.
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

/** The server's values are downloaded again. */
const giveWay = ({ userId }: Pick<Session, 'userId'>, caseId: number): Steps => [
  ...unmark({ userId }, caseId, 1),
  ...interruptedUsage.steps.removeByCaseId(userId, caseId),
];

/** For a case that its user has not changed since it was refused. */
export const giveUpRefused = ({ customer, userId }: Session, caseId: number): Promise<boolean> =>
  caseSending.end(customer, userId, caseId, giveWay({ userId }, caseId));

/** The server's values are downloaded again, unless that would take away usage that only this device has. */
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
  // Of a case that is still to be posted the server has none, and may take it another time.
  const isKept = isNew(stored) || ((await usage.hasOwn(userId, id)) && (!present || missing.length > 0));
  await caseSending.end(customer, userId, id, [
    ...confirmation(session, id, reply),
    ...(isKept ? [] : giveWay(session, id)),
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

/** From here on the case goes by the server's ids. */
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
    // That of a known case belongs to the usage which came with it.
    ...(isNew(stored) ? storeTimestamp(userId, caseId, reply.usageTimestamp ?? '') : []),
  ];
  await caseSending.accept(customer, userId, accepted, steps, () => onAccepted(accepted));
  const manufacturerNumber = followNumber(stored.manufacturerCaseNamedValue, stored.id, caseId);
  return { ...stored, id: caseId, manufacturerCaseNamedValue: manufacturerNumber };
}

/** Whatever rejects, the case keeps its mark. */
export async function uploadCaseDetail(upload: Upload): Promise<UploadOutcome> {
  const { session } = upload;
  const { customer, userId, sessionId, signal } = session;
  if (!(await caseSending.begin(customer, userId, upload.caseId))) return { result: 'sent' };
  const prepared = await prepare(upload);
  // The user may still change the note, and then there would be both.
  const stored = upload.isForCheck ? { ...prepared.stored, isConfirmed: 0, notes: '' } : prepared.stored;
  const withUsage = stored.isConfirmed === 1 && (await hasUnsentUsage(userId, stored.id));
  const posted = await toSentCase(session, stored);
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
