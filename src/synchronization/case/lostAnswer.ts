/**
 * Finds out whether the server has a case although its answer to the upload was lost. Without this, the next upload
 * could create a second case, or add the same note twice. In case of doubt, a similar case on the server counts as a
 * different one: a duplicate can be cancelled, but if two patients' cases were taken for one, a patient would be lost.
 */
import type { Id } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { uptime } from '../../core/uptime.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { type CaseNote, caseNotes } from '../../database/case/caseNotes.ts';
import { caseSending, type SentCase } from '../../database/case/caseSending.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { requestList } from '../download.ts';
import type { SendingSession } from '../sendingSession.ts';
import type { HeaderReply } from './caseHeadersDownload.ts';
import type { CaseReply } from './caseReply.ts';
import type { StoredCase } from './uploadedCase.ts';

/** Milliseconds for which the server may still be processing an upload that it has not answered. */
const settlingTime = 120_000;

/** The uploads since the app was started, with the app's uptime at their end, or at their start while they run. */
const postings = new Map<string, number>();

const postingKey = ({ customer, userId }: Session, caseId: Id) => `${customer}/${userId}/${caseId}`;

export const notePosting = (session: Session, caseId: Id): void => {
  postings.set(postingKey(session, caseId), uptime());
};

/** The app's uptime at the end of each case's last kit check without an answer. */
const lateChecks = new Map<string, number>();

/**
 * Notes when an upload ended without an answer. The time is also stored in the database, because the user may never
 * keep the app open for two minutes.
 */
export async function notePostingEnd(session: Session, caseId: Id, isForCheck: boolean): Promise<void> {
  notePosting(session, caseId);
  if (isForCheck) lateChecks.set(postingKey(session, caseId), uptime());
  await caseSending.noteEnd(session.customer, session.userId, caseId, Date.now());
}

/**
 * True if an unanswered kit check may still reach the server. After the actual upload, it would make the case
 * unconfirmed again and remove it from all lists.
 */
export const mayHideCase = (session: Session, caseId: Id): boolean =>
  uptime() - (lateChecks.get(postingKey(session, caseId)) ?? -settlingTime) < settlingTime;

/** True if an unanswered upload may still arrive. If the app was closed during it, time runs from the next start. */
export async function mayStillArrive(session: Session, caseId: Id, sent: SentCase): Promise<boolean> {
  const posting = postings.get(postingKey(session, caseId));
  if (posting !== undefined) return uptime() - posting < settlingTime;
  const endedAt = sent.endedAt ?? Date.now() - uptime();
  if (sent.endedAt === undefined) {
    await caseSending.noteEnd(session.customer, session.userId, caseId, endedAt);
  }
  // The uptime counts too, because the device's clock may have been set back.
  return Math.max(Date.now() - endedAt, uptime()) < settlingTime;
}

const sameFields = ['salesRepID', 'hospitalID', 'procTypeID', 'procDateTime'] as const;

type People = Pick<SentCase, (typeof sameFields)[number] | 'physicianID' | 'physicianName'>;

/** Also compares the names of physicians, because one from the public registry gets a new id on the server. */
function hasSamePeople(one: People, other: { readonly [Name in keyof People]?: unknown }): boolean {
  const isSamePhysician =
    String(other.physicianID) === String(one.physicianID) || other.physicianName === one.physicianName;
  return isSamePhysician && sameFields.every((name) => String(other[name]) === String(one[name]));
}

/** Keeps only letters and digits, because other characters can change on the way to the server and back. */
const plain = (text: string | null) => (text ?? '').toUpperCase().replace(/[^\p{L}\p{N}]/gu, '');

/** Packs the requested systems and items in sorted order, so that they can be compared. */
const packNeeds = (systems: string | null, items: readonly RequestedItem[]): string =>
  [
    ...unpackRecords(systems).map(([id, , categoryId, quantity]) => `${categoryId}/${id}: ${quantity}`),
    ...items.map(({ inventoryItemId, qty }) => `${inventoryItemId}: ${qty}`),
  ]
    .sort()
    .join();

type Patient = Pick<StoredCase, 'patient' | 'ageOfPatient' | 'sex' | 'assignedProdSystems'>;

/**
 * Packs what distinguishes two cases of the same people at the same time. Of the sex only the first letter is used,
 * because the server writes "Male" for "M".
 */
const packPatient = (one: Patient, items: readonly RequestedItem[]): string =>
  [
    plain(one.patient),
    Number(one.ageOfPatient) || 0,
    plain(one.sex).charAt(0) || 'U',
    packNeeds(one.assignedProdSystems, items),
  ].join('|');

export async function toSentCase({ userId }: Session, stored: StoredCase): Promise<SentCase> {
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
    others: await caseHeaders.selectAtTime(userId, procDateTime),
  };
}

function isSameCase(
  sent: SentCase,
  { caseServiceEntityWS: entity, caseRequestedInventoryWS }: CaseReply,
): boolean {
  return (
    !sent.others.includes(Number(entity.id)) &&
    hasSamePeople(sent, entity) &&
    packPatient(entity, caseRequestedInventoryWS) === sent.patient
  );
}

/** Counts the upload's own note and signature in the server's case. Only they distinguish uploads that are alike. */
function countMarks({ notes, signer }: SentCase, { caseServiceEntityWS: entity }: CaseReply): number {
  const marks = [
    [notes, entity.notes],
    [signer, entity.accountSigneeName],
  ] as const;
  return marks.filter(([own, present]) => own && plain(present).includes(plain(own))).length;
}

/**
 * Returns the server's case for an unanswered upload. If several such uploads are alike, a case with the note or the
 * signature of one of them is not taken for another's.
 */
function findCase(
  sent: SentCase,
  unanswered: readonly SentCase[],
  replies: readonly CaseReply[],
): CaseReply | undefined {
  return replies
    .filter((reply) => {
      const isOthers = (other: SentCase) =>
        isSameCase(other, reply) && countMarks(other, reply) > countMarks(sent, reply);
      return isSameCase(sent, reply) && !unanswered.some(isOthers);
    })
    .sort((one, other) => countMarks(sent, other) - countMarks(sent, one))[0];
}

/** Returns the id of the case that the server has created from the upload, or undefined if there is none. */
export async function findSentCase(
  { customer, userId, sessionId, signal }: SendingSession,
  sent: SentCase,
): Promise<number | undefined> {
  const { salesRepID, procDateTime, others } = sent;
  const headers = await requestList<HeaderReply>('getCaseHeadersSchedule', {
    customer,
    sessionID: sessionId,
    salesRepID,
    startDate: procDateTime,
    endDate: procDateTime,
    numRecords: 999,
    requestNum: 0,
    signal,
  });
  const ids = headers
    .filter((header) => !others.includes(Number(header.id)) && hasSamePeople(sent, header))
    .map(({ id }) => id);
  if (ids.length === 0) return undefined;
  const replies = await requestList<CaseReply>('getCaseService', {
    customer,
    sessionId,
    caseId: ids.join(','),
    signal,
  });
  const found = findCase(sent, await caseSending.selectSentNewCases(userId), replies);
  return found && Number(found.caseServiceEntityWS.id);
}

/**
 * Returns the id of a second case that the server has created from the same upload. Browsers repeat a request by
 * themselves if the connection closes before the answer begins. The answer then contains only one of the two ids.
 */
export const findTwin = (
  session: SendingSession,
  sent: SentCase,
  caseId: number,
): Promise<number | undefined> => findSentCase(session, { ...sent, others: [...sent.others, caseId] });

/**
 * Returns a function that finds the new case on this device of which a downloaded case is the server's copy. This
 * happens if the answer to the upload was lost.
 */
export async function ownCases(userId: Id): Promise<(reply: CaseReply) => number | undefined> {
  const sent = await caseSending.selectSentNewCases(userId);
  return (reply) => sent.find((one) => findCase(one, sent, [reply]))?.id;
}

/** True if the server has the note, apart from the notes that were downloaded before. */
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
