/**
 * Keeps track of the cases that are being sent to the server. The user cannot change such a case: a save covers the
 * page with an overlay, and opening a case that a sync is sending cancels the send.
 */
import type { Id } from '../../core/id.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import type { UploadOutcome } from '../../synchronization/case/caseUpload.ts';

export interface SendOutcome extends Omit<UploadOutcome, 'missing'> {
  /** The id of the case after the send. A new case that the server has accepted has the server's id. */
  readonly caseId: number;
}

interface Sending {
  readonly outcome: Promise<SendOutcome>;
  readonly end: AbortController;
}

const sends = new Map<string, Sending>();

const keyOf = ({ customer, userId }: Session, caseId: Id) => `${customer}/${userId}/${caseId}`;

export const casesOnTheirWay = {
  /** Must be called again when a new case gets its server id, so that the send is found under both ids. */
  add(session: Session, caseId: Id, sending: Sending): void {
    sends.set(keyOf(session, caseId), sending);
  },

  remove(session: Session, caseIds: readonly Id[]): void {
    for (const id of caseIds) sends.delete(keyOf(session, id));
  },

  has: (session: Session, caseId: Id): boolean => sends.has(keyOf(session, caseId)),

  outcomeOf: (session: Session, caseId: Id): Promise<SendOutcome> | undefined =>
    sends.get(keyOf(session, caseId))?.outcome,

  /**
   * Cancels the send of a case, so that the user can change the case. The running request is aborted as if its answer
   * had been lost. Resolves with the id of the case, which the send may have changed.
   */
  async breakOff(caseId: Id): Promise<number> {
    const sending = sends.get(keyOf(currentSession.select(), caseId));
    sending?.end.abort();
    return (await sending?.outcome)?.caseId ?? Number(caseId);
  },
};
