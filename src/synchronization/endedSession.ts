/**
 * A server that has ended a session refuses what is asked in it, or gives empty lists. By the answer alone nobody can
 * tell that from a fault, or from cases that are gone. So it is asked for a list that is never empty.
 */
import { message } from '../core/messages.ts';
import { NumberedError } from '../core/NumberedError.ts';
import type { Reply } from '../core/requests.ts';
import type { Session } from '../database/session/currentSession.ts';
import { methods } from './methods.ts';

/** The user has to sign in again. What is unsent waits. */
export class EndedSession extends NumberedError {
  constructor() {
    super(undefined, message('msgSessionEnded'));
  }
}

/** Milliseconds. Who does not know by then leaves it at what had failed. */
const patience = 10_000;

async function hasEnded(customer: string, sessionId: string): Promise<boolean> {
  const page = { numRecords: 999, requestNum: 0 };
  const { data, isRefused } = await methods.getCaseStatusCodes({ customer, sessionId, ...page }, patience);
  if (data === undefined) return isRefused === true;
  return !Array.isArray(data) || data.length === 0;
}

const asked = new Map<string, Promise<boolean>>();

/**
 * After an answer that gave nothing. Rejects with `EndedSession`. Many requests can fail at once. A server that is silent,
 * or at fault itself, would say no more of the session.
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
