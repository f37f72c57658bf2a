import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { requestList } from '../download.ts';
import { requireSession } from '../endedSession.ts';
import type { SendingSession } from '../sendingSession.ts';
import type { CaseReply } from './caseReply.ts';

/** Thrown if the server has answered correctly, but no longer has the case. */
export class DeletedCase extends NumberedError {
  constructor() {
    super(undefined, message('msgCaseDeletedByOthers'));
  }
}

/**
 * Returns the requested ids that the server no longer has. If a reply has no valid id, returns an empty list, because
 * this reply can belong to any of the requested cases.
 */
export function missingCases(asked: readonly number[], replies: readonly CaseReply[]): number[] {
  const ids = replies.map((reply) => Number(reply.caseServiceEntityWS?.id));
  return ids.every((id) => id > 0) ? asked.filter((id) => !ids.includes(id)) : [];
}

/** Rejects if the answer does not contain the case. */
export async function requestCase(
  { customer, sessionId, signal }: SendingSession,
  caseId: number,
): Promise<CaseReply> {
  const replies = await requestList<CaseReply>('getCaseService', { customer, sessionId, caseId, signal });
  const reply = replies.find((one) => Number(one.caseServiceEntityWS?.id) === caseId);
  if (reply) return reply;
  if (missingCases([caseId], replies).length === 0) {
    throw new Error(`The server does not send case ${caseId}.`);
  }
  await requireSession({ customer, sessionId });
  throw new DeletedCase();
}
