/**
 * When the answer to an upload was lost, the server may have the case all the same. Sending it as if it had not would
 * make a second case, or the same note twice. In doubt a case of the server's is another one: a double can be cancelled,
 * but a patient whose case is taken for another's is gone.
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

/** Milliseconds. So long the server may still be busy with a posting that it has not answered. */
const settlingTime = 120_000;

/** Those since the app was started, by its uptime: when they began, and once they have ended, when that was. */
const postings = new Map<string, number>();

const postingKey = ({ customer, userId }: Session, caseId: Id) => `${customer}/${userId}/${caseId}`;

export const notePosting = (session: Session, caseId: Id): void => {
  postings.set(postingKey(session, caseId), uptime());
};

/** When the last question got no answer whether the kits of a case are free, by the app's uptime. */
const lateChecks = new Map<string, number>();

/** The posting got no answer. Its time outlasts the app, which may never be open for two minutes. */
export async function notePostingEnd(session: Session, caseId: Id, isForCheck: boolean): Promise<void> {
  notePosting(session, caseId);
  if (isForCheck) lateChecks.set(postingKey(session, caseId), uptime());
  await caseSending.noteEnd(session.customer, session.userId, caseId, Date.now());
}

/** Arriving after the case was posted, the question would take it out of all lists again. */
export const mayHideCase = (session: Session, caseId: Id): boolean =>
  uptime() - (lateChecks.get(postingKey(session, caseId)) ?? -settlingTime) < settlingTime;

/** One that was under way when the app was closed counts as ended with the start that finds it. */
export async function mayStillArrive(session: Session, caseId: Id, sent: SentCase): Promise<boolean> {
  const posting = postings.get(postingKey(session, caseId));
  if (posting !== undefined) return uptime() - posting < settlingTime;
  const endedAt = sent.endedAt ?? Date.now() - uptime();
  if (sent.endedAt === undefined) {
    await caseSending.noteEnd(session.customer, session.userId, caseId, endedAt);
  }
  // The device's clock may have been put back since.
  return Math.max(Date.now() - endedAt, uptime()) < settlingTime;
}

const sameFields = ['salesRepID', 'hospitalID', 'procTypeID', 'procDateTime'] as const;

type People = Pick<SentCase, (typeof sameFields)[number] | 'physicianID' | 'physicianName'>;

/** A physician from the public registry has got another id on the server, but the same name. */
function hasSamePeople(one: People, other: { readonly [Name in keyof People]?: unknown }): boolean {
  const isSamePhysician =
    String(other.physicianID) === String(one.physicianID) || other.physicianName === one.physicianName;
  return isSamePhysician && sameFields.every((name) => String(other[name]) === String(one[name]));
}

/** Signs change on the way to the server and back; letters and digits stay. */
const plain = (text: string | null) => (text ?? '').toUpperCase().replace(/[^\p{L}\p{N}]/gu, '');

/** What is asked for, in an order of its own. */
const packNeeds = (systems: string | null, items: readonly RequestedItem[]): string =>
  [
    ...unpackRecords(systems).map(([id, , categoryId, quantity]) => `${categoryId}/${id}: ${quantity}`),
    ...items.map(({ inventoryItemId, qty }) => `${inventoryItemId}: ${qty}`),
  ]
    .sort()
    .join();

type Patient = Pick<StoredCase, 'patient' | 'ageOfPatient' | 'sex' | 'assignedProdSystems'>;

/** By which two cases of the same people at the same time are told apart. The server writes "Male" for "M". */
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
    ...{ salesRepID, hospitalID, physicianID, physicianName, procTypeID, procDateTime, notes: notes ?? '' },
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

/** How much of what only this posting has brought, and none of the same people at the same time, is in the case. */
function countMarks({ notes, signer }: SentCase, { caseServiceEntityWS: entity }: CaseReply): number {
  const marks = [
    [notes, entity.notes],
    [signer, entity.accountSigneeName],
  ] as const;
  return marks.filter(([own, present]) => own && plain(present).includes(plain(own))).length;
}

/** Of several postings alike that got no answer, a case with the note or the signature of one is not another's. */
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

/** The id of the case that the server has made of it; nothing when it has made none. */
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
 * A browser posts once more by itself when the connection closes before an answer has begun. The server then has two
 * cases, and has named one.
 */
export const findTwin = (
  session: SendingSession,
  sent: SentCase,
  caseId: number,
): Promise<number | undefined> => findSentCase(session, { ...sent, others: [...sent.others, caseId] });

/** Finds the case of this device of which a downloaded one is the server's copy, while no answer has said so. */
export async function ownCases(userId: Id): Promise<(reply: CaseReply) => number | undefined> {
  const sent = await caseSending.selectSentNewCases(userId);
  return (reply) => sent.find((one) => findCase(one, sent, [reply]))?.id;
}

/** Whether the server has the note, beside those that this device knows. */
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
