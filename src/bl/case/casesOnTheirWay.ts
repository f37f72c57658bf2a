/**
 * Which cases are on their way to the server. Nobody changes one meanwhile: a save covers its page, and whoever opens the case
 * ends the send first.
 */
import type { Id } from '../../core/id.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import type { UploadOutcome } from '../../synchronization/case/caseUpload.ts';

export interface SendOutcome extends Omit<UploadOutcome, 'missing'> {
  /** The server's, once it has the case. */
  readonly caseId: number;
}

interface Sending {
  readonly outcome: Promise<SendOutcome>;
  readonly end: AbortController;
}

const sends = new Map<string, Sending>();

const keyOf = ({ customer, userId }: Session, caseId: Id) => `${customer}/${userId}/${caseId}`;

export const casesOnTheirWay = {
  /** Under each number that the case has had since. */
  add(session: Session, caseId: Id, sending: Sending): void {
    sends.set(keyOf(session, caseId), sending);
  },

  remove(session: Session, caseIds: readonly Id[]): void {
    for (const id of caseIds) sends.delete(keyOf(session, id));
  },

  has: (session: Session, caseId: Id): boolean => sends.has(keyOf(session, caseId)),

  /** Nothing when the case is not on its way. */
  outcomeOf: (session: Session, caseId: Id): Promise<SendOutcome> | undefined =>
    sends.get(keyOf(session, caseId))?.outcome,

  /**
   * For whoever is about to change a case: the request that is under way ends as if its answer had been lost, and no other
   * follows. Resolves, once nothing is under way any more, with the number that the case has by then.
   */
  async breakOff(caseId: Id): Promise<number> {
    const sending = sends.get(keyOf(currentSession.select(), caseId));
    sending?.end.abort();
    return (await sending?.outcome)?.caseId ?? Number(caseId);
  },
};
