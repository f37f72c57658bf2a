/**
 * When the answer to an upload was lost, the server may have the case all the same. Sending it as if it had not would
 * make a second case, or the same note twice.
 */
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import type { HeaderValues } from '../../database/case/caseHeaderRows.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { type CaseNote, caseNotes } from '../../database/case/caseNotes.ts';
import type { SentCase } from '../../database/case/caseSending.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { requestList } from '../download.ts';

/** A line of the server's list of cases, as far as it says which case it is. */
export type ListedCase = Pick<HeaderValues, 'id' | (typeof sameFields)[number] | 'physicianID'> & {
  readonly physicianName?: unknown;
};

const sameFields = ['salesRepID', 'hospitalID', 'procTypeID', 'procDateTime'] as const;

/** A physician from the public registry has got another id on the server, but the same name. */
export function isSameCase(sent: SentCase, header: ListedCase): boolean {
  const isSamePhysician =
    String(header.physicianID) === String(sent.physicianID) || header.physicianName === sent.physicianName;
  return isSamePhysician && sameFields.every((name) => String(header[name]) === String(sent[name]));
}

/** The id of the case that the server has made of it; nothing when it has made none. */
export async function findSentCase(
  { customer, userId, sessionId }: Session,
  sent: SentCase,
): Promise<number | undefined> {
  const { salesRepID, procDateTime } = sent;
  const headers = await requestList<ListedCase>('getCaseHeadersSchedule', {
    customer,
    sessionID: sessionId,
    salesRepID,
    startDate: procDateTime,
    endDate: procDateTime,
    numRecords: 999,
    requestNum: 0,
  });
  const known = new Set((await caseHeaders.select(userId)).map(({ id }) => id));
  const found = headers.find((header) => !known.has(Number(header.id)) && isSameCase(sent, header));
  return found && Number(found.id);
}

/** Whether the server has the note, beside those that this device knows. */
export async function hasSentNote(
  { customer, userId, sessionId }: Session,
  caseId: number,
  notes: string,
): Promise<boolean> {
  const ofServer = await requestList<CaseNote>('getCaseNotes', { customer, sessionId, caseId });
  const known = new Set((await caseNotes.select(userId, caseId)).map(({ noteId }) => noteId));
  const text = replaceBrokenJSON(notes);
  return ofServer.some((note) => !known.has(Number(note.noteId)) && note.notes === text);
}
