/** Cases that the company has deleted while the user still has something to send in them. He alone can give that up. */
import { failureError } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { caseInUse } from '../../database/case/caseInUse.ts';
import { removeDeletedCase } from '../../database/case/deleteCases.ts';
import { keptCases } from '../../database/case/keptCases.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { isOwn } from '../../database/usage/unitChanges.ts';
import { usage } from '../../database/usage/usage.ts';
import { listedStamps } from '../../synchronization/case/listedStamps.ts';
import { nameUnits } from '../../synchronization/usage/nameUnits.ts';
import { onScreen } from '../onScreen.ts';
import type { OpenCase } from './openCase.ts';

/** Those that the last upload has come upon. */
const found = new Map<string, ReadonlySet<number>>();

const key = ({ customer, userId }: Session) => `${customer}/${userId}`;

export function noteDeletedCases(session: Session, caseIds: readonly number[]): void {
  found.set(key(session), new Set(caseIds));
  listedStamps.forget(session.customer, caseIds);
}

/** Cases about which a question is open. */
const asking = new Set<number>();

/** It opens only once its user has answered. */
export const isAskedAbout = (caseId: number): boolean => asking.has(caseId);

async function ask({ userId, sessionId }: Session, caseId: number): Promise<void> {
  currentSession.require(sessionId);
  if (asking.has(caseId)) return;
  // An open one cannot be removed: its user is asked when he leaves it.
  if (caseInUse.id() === caseId) return keptCases.add(userId, caseId);
  asking.add(caseId);
  try {
    const units = (await usage.selectUsagesByCaseId(userId, caseId)).filter(isOwn);
    const text = `${message('msgRemoveDeletedCase', caseId)}\n${nameUnits(units)}`.trim();
    await onScreen.question.raise({ text, isDestructive: true }, async (position) => {
      if (position > 0) return keptCases.add(userId, caseId);
      await removeDeletedCase(userId, caseId);
      await onScreen.casesRemoved.raise();
    });
  } finally {
    asking.delete(caseId);
  }
}

/**
 * At the end of a sync. Whoever wants to keep a case is asked again only when he leaves it. One that a list has named since
 * is there all the same: the server had merely failed to send it.
 */
export async function askAboutDeletedCases(session: Session): Promise<void> {
  const caseIds = [...(found.get(key(session)) ?? [])];
  found.delete(key(session));
  const deleted = caseIds.filter((id) => listedStamps.get(session.customer, id) === undefined);
  if (deleted.length < caseIds.length) {
    await onScreen.notice.raise(failureError([1003, 'msgErrorPoorConnection'], undefined), session);
  }
  for (const caseId of deleted) await ask(session, caseId);
}

/** Something else that waits for it has come upon it. */
export async function askAboutDeletedCase(session: Session, caseId: number): Promise<void> {
  if (!(await keptCases.has(session.userId, caseId))) await ask(session, caseId);
}

/** A save has come upon it, and leads out of it. */
export const askWhenLeft = ({ userId, id }: OpenCase): Promise<void> => keptCases.add(userId, id);

export async function askOnLeaving({ userId, id }: OpenCase): Promise<void> {
  if (await keptCases.has(userId, id)) await ask(currentSession.select(), id);
}
