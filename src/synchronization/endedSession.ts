/**
 * Finds out whether the server has ended the user's session. After the end, the server refuses requests or answers with
 * empty lists. But a fault of the server or deleted cases can have the same effect. So the app requests a list that is
 * never empty in a valid session.
 */
import { message } from '../core/messages.ts';
import { NumberedError } from '../core/NumberedError.ts';
import type { Reply } from '../core/requests.ts';
import type { Session } from '../database/session/currentSession.ts';
import { methods } from './methods.ts';

/** Thrown if the user has to sign in again. Unsent work stays on the device. */
export class EndedSession extends NumberedError {
  constructor() {
    super(undefined, message('msgSessionEnded'));
  }
}

/** The time limit of the check in milliseconds. Without an answer in time, the app continues with this session. */
const patience = 10_000;

async function hasEnded(customer: string, sessionId: string): Promise<boolean> {
  const page = { numRecords: 999, requestNum: 0 };
  const { data, isRefused } = await methods.getCaseStatusCodes({ customer, sessionId, ...page }, patience);
  if (data === undefined) return isRefused === true;
  return !Array.isArray(data) || data.length === 0;
}

const asked = new Map<string, Promise<boolean>>();

/**
 * Call this function after a request that has failed or returned nothing. Rejects with `EndedSession` if the session
 * has ended. Does nothing if the server did not answer or has a fault itself, because the check would then fail, too.
 */
export async function requireSession(
  { customer, sessionId }: Pick<Session, 'customer' | 'sessionId'>,
  { data, isRefused }: Pick<Reply, 'data' | 'isRefused'> = { data: null },
): Promise<void> {
  if (data === undefined && !isRefused) return;
  const answer = asked.get(sessionId) ?? hasEnded(customer, sessionId);
  asked.set(sessionId, answer);
  const isOver = await answer.finally(() => asked.delete(sessionId));
  if (isOver) throw new EndedSession();
}
