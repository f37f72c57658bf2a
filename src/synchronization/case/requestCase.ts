import type { Session } from '../../database/session/currentSession.ts';
import { requestList } from '../download.ts';
import type { CaseReply } from './caseReply.ts';

/** The case as the server has it now. Rejects also when the answer lacks it. */
export async function requestCase({ customer, sessionId }: Session, caseId: number): Promise<CaseReply> {
  const replies = await requestList<CaseReply>('getCaseService', { customer, sessionId, caseId });
  const reply = replies.find((one) => Number(one.caseServiceEntityWS?.id) === caseId);
  if (!reply) throw new Error(`The server does not send case ${caseId}.`);
  return reply;
}
