/**
 * Finds out whether the server has stored a case if the answer to the upload was lost. Otherwise the next upload could
 * create the case or its note a second time. If a similar case on the server may belong to another patient, the app
 * creates a new case. The office can cancel a duplicate. But if the cases of two patients were treated as one, one of
 * the patients would have no case.
 */
import type { Id } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { uptime } from '../../core/uptime.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { type CaseNote, caseNotes } from '../../database/case/caseNotes.ts';
import { caseSending, type SentCase } from '../../database/case/caseSending.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { requestList } from '../download.ts';
import { requireSession } from '../endedSession.ts';
import type { SendingSession } from '../sendingSession.ts';
import type { HeaderReply } from './caseHeadersDownload.ts';
import type { CaseReply } from './caseReply.ts';
import type { StoredCase } from './uploadedCase.ts';

/** How long the server may still be processing an upload that got no answer, in milliseconds. */
const settlingTime = 120_000;

/**
 * For each uploaded case, the app's uptime when the last upload began, or when this upload ended without an answer. New
 * cases that the server has accepted are also here with their server ids.
 */
const postings = new Map<string, number>();

const postingKey = ({ customer, userId }: Session, caseId: Id) => `${customer}/${userId}/${caseId}`;

export const notePosting = (session: Session, caseId: Id): void => {
  postings.set(postingKey(session, caseId), uptime());
};

/** For each case, the app's uptime when the last kit check ended without an answer. */
const lateChecks = new Map<string, number>();

/** Remembers that an upload has ended without an answer, even if the user closes the app. */
export async function notePostingEnd(session: Session, caseId: Id, isForCheck: boolean): Promise<void> {
  notePosting(session, caseId);
  if (isForCheck) lateChecks.set(postingKey(session, caseId), uptime());
  await caseSending.noteEnd(session.customer, session.userId, caseId, Date.now());
}

/**
 * True if the server may still be processing an unanswered upload. If the app was closed during the upload, the waiting
 * time begins at the next start.
 */
export async function mayStillArrive(session: Session, caseId: Id, sent: SentCase): Promise<boolean> {
  const posting = postings.get(postingKey(session, caseId));
  if (posting !== undefined) return uptime() - posting < settlingTime;
  const endedAt = sent.endedAt ?? Date.now() - uptime();
  if (sent.endedAt === undefined) {
    await caseSending.noteEnd(session.customer, session.userId, caseId, endedAt);
  }
  // If the device's clock was set back, the first value is too small. The uptime does not depend on the clock.
  return Math.max(Date.now() - endedAt, uptime()) < settlingTime;
}

/**
 * True if the server may still be processing an unanswered kit check. Then the case must not be posted yet: the late
 * kit check would make the case unconfirmed again, and remove it from all lists. `sent`: the last upload, if it got no
 * answer. It can be a kit check during which the app was closed, so that `lateChecks` does not contain it.
 */
export async function mayHideCase(
  session: Session,
  caseId: Id,
  sent: SentCase | undefined,
): Promise<boolean> {
  const endedAt = lateChecks.get(postingKey(session, caseId)) ?? -settlingTime;
  if (uptime() - endedAt < settlingTime) return true;
  return sent?.isForCheck === true && mayStillArrive(session, caseId, sent);
}

const sameFields = ['salesRepID', 'hospitalID', 'procTypeID', 'procDateTime'] as const;

type People = Pick<SentCase, (typeof sameFields)[number] | 'physicianID' | 'physicianName'>;

/**
 * For the physician, the same name is enough, because a physician from the public registry gets a new id on the server.
 */
function hasSamePeople(one: People, other: { readonly [Name in keyof People]?: unknown }): boolean {
  const isSamePhysician =
    String(other.physicianID) === String(one.physicianID) || other.physicianName === one.physicianName;
  return isSamePhysician && sameFields.every((name) => String(other[name]) === String(one[name]));
}

/** Returns only the letters and digits. All other characters may change on the way to the server and back. */
const plain = (text: string | null) =>
  replaceBrokenJSON(text ?? '')
    .replace(/<br\/?>/g, '')
    .toUpperCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

const packNeeds = (systems: string | null, items: readonly RequestedItem[]): string =>
  [
    ...unpackRecords(systems).map(([id, , categoryId, quantity]) => `${categoryId}/${id}: ${quantity}`),
    ...items.map(({ inventoryItemId, qty }) => `${inventoryItemId}: ${qty}`),
  ]
    .sort()
    .join();

type Patient = Pick<StoredCase, 'patient' | 'ageOfPatient' | 'sex' | 'assignedProdSystems'>;

/**
 * Packs the values that distinguish two cases with the same physician, hospital and time. Uses only the first letter of
 * the sex, because the server returns "Male" for "M".
 */
const packPatient = (one: Patient, items: readonly RequestedItem[]): string =>
  [
    plain(one.patient),
    Number(one.ageOfPatient) || 0,
    plain(one.sex).charAt(0) || 'U',
    packNeeds(one.assignedProdSystems, items),
  ].join('|');

/** Returns the header rows of all cases that the server has for the representative at the given time. */
const requestAtTime = (
  { customer, sessionId, signal }: SendingSession,
  { salesRepID, procDateTime }: Pick<SentCase, 'salesRepID' | 'procDateTime'>,
): Promise<HeaderReply[]> =>
  requestList<HeaderReply>('getCaseHeadersSchedule', {
    customer,
    sessionID: sessionId,
    salesRepID,
    startDate: procDateTime,
    endDate: procDateTime,
    numRecords: 999,
    requestNum: 0,
    signal,
  });

/**
 * Returns the ids of the cases that the server already has at the time of a new case. Call this before the new case is
 * sent. None of these cases is the new case, even if they look the same.
 */
export async function requestOthers(session: SendingSession, stored: StoredCase): Promise<number[]> {
  const headers = await requestAtTime(session, stored);
  // If the session has ended, the server can answer with an empty list, although it has cases.
  if (headers.length === 0) await requireSession(session);
  return headers.map(({ id }) => Number(id));
}

/** `others`: the result of `requestOthers`. An empty list if the server already has the case. */
export function toSentCase(stored: StoredCase, others: readonly number[]): SentCase {
  const { salesRepID, hospitalID, physicianID, physicianName, procTypeID, procDateTime, notes } = stored;
  return {
    salesRepID,
    hospitalID,
    physicianID,
    physicianName,
    procTypeID,
    procDateTime,
    notes: notes ?? '',
    signer: stored.signatures?.accountSignatureName ?? null,
    patient: packPatient(stored, stored.requestedItems),
    others,
    isForCheck: stored.isConfirmed === 0,
  };
}

function isSameCase(
  sent: SentCase,
  { caseServiceEntityWS: entity, caseRequestedInventoryWS }: CaseReply,
): boolean {
  return (
    // The server's lists contain no cases that were only sent for a kit check.
    !sent.isForCheck &&
    !sent.others.includes(Number(entity.id)) &&
    hasSamePeople(sent, entity) &&
    // The server stores the note together with the case.
    plain(entity.notes).includes(plain(sent.notes)) &&
    packPatient(entity, caseRequestedInventoryWS) === sent.patient
  );
}

/**
 * Returns 0 if the server has certainly not created the case from the upload `sent`. Otherwise, returns a higher number
 * if the note of the upload is longer, or if its signer has signed the case.
 */
function fitOf(sent: SentCase, reply: CaseReply): number {
  if (!isSameCase(sent, reply)) return 0;
  const [signer, present] = [sent.signer ?? '', reply.caseServiceEntityWS.accountSigneeName].map(plain);
  return 1 + plain(sent.notes).length + (signer && present === signer ? 1 : 0);
}

const bestFit = (unanswered: readonly SentCase[], reply: CaseReply) =>
  Math.max(0, ...unanswered.map((sent) => fitOf(sent, reply)));

/**
 * Returns the case that the server has created from the upload `sent`. Ignores cases that fit another unanswered upload
 * better.
 */
function findCase(
  sent: SentCase,
  unanswered: readonly SentCase[],
  replies: readonly CaseReply[],
): CaseReply | undefined {
  return replies
    .filter((reply) => fitOf(sent, reply) > 0 && fitOf(sent, reply) >= bestFit(unanswered, reply))
    .sort((one, other) => fitOf(sent, other) - fitOf(sent, one))[0];
}

/** Returns the cases on the server that can have been created from the upload `sent`. */
async function requestSimilar(session: SendingSession, sent: SentCase): Promise<CaseReply[]> {
  const { customer, sessionId, signal } = session;
  const headers = await requestAtTime(session, sent);
  const ids = headers
    .filter((header) => !sent.others.includes(Number(header.id)) && hasSamePeople(sent, header))
    .map(({ id }) => id);
  if (ids.length === 0) return [];
  return requestList<CaseReply>('getCaseService', { customer, sessionId, caseId: ids.join(','), signal });
}

export async function findSentCase(session: SendingSession, sent: SentCase): Promise<number | undefined> {
  const replies = await requestSimilar(session, sent);
  const found = findCase(sent, await caseSending.selectSentNewCases(session.userId), replies);
  return found && Number(found.caseServiceEntityWS.id);
}

/**
 * Returns the id of a second case that the server has created from the same upload. A browser repeats a request if the
 * connection closes before the answer begins. The server can then create two cases, but its answer contains only one
 * id. Ignores cases that can also belong to another upload without an answer.
 */
export async function findTwin(
  session: SendingSession,
  posted: SentCase,
  caseId: number,
): Promise<number | undefined> {
  const { customer, userId } = session;
  const sent = { ...posted, others: [...posted.others, caseId] };
  const replies = await requestSimilar(session, sent);
  const unanswered = await caseSending.selectSentNewCases(userId);
  /** True if the case belongs to another new case that the server has accepted in the meantime. */
  const isAccepted = ({ caseServiceEntityWS: { id } }: CaseReply) =>
    postings.has(postingKey(session, Number(id)));
  const twin = replies.find((reply) => !isAccepted(reply) && fitOf(sent, reply) > bestFit(unanswered, reply));
  if (!twin) return undefined;
  const id = Number(twin.caseServiceEntityWS.id);
  await caseSending.noteOther(customer, userId, id);
  return id;
}

/**
 * Returns a function that recognises the server's copies of new cases whose upload got no answer. For such a copy, the
 * function returns the id of the case on this device.
 */
export async function ownCases(userId: Id): Promise<(reply: CaseReply) => number | undefined> {
  const sent = await caseSending.selectSentNewCases(userId);
  return (reply) => sent.find((one) => findCase(one, sent, [reply]))?.id;
}

/** Ignores notes that were downloaded before, because an older note can have the same text. */
export async function hasSentNote(
  { customer, userId, sessionId, signal }: SendingSession,
  caseId: number,
  notes: string,
): Promise<boolean> {
  const ofServer = await requestList<CaseNote>('getCaseNotes', { customer, sessionId, caseId, signal });
  const known = new Set((await caseNotes.select(userId, caseId)).map(({ noteId }) => noteId));
  const text = replaceBrokenJSON(notes);
  return ofServer.some((note) => !known.has(Number(note.noteId)) && note.notes === text);
}
