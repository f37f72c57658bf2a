/** Asks the user whether to remove cases that the company has deleted, but that still contain unsent work. */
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

/** For each user, the deleted cases that the latest upload has found. */
const found = new Map<string, ReadonlySet<number>>();

const key = ({ customer, userId }: Session) => `${customer}/${userId}`;

export function noteDeletedCases(session: Session, caseIds: readonly number[]): void {
  found.set(key(session), new Set(caseIds));
  listedStamps.forget(session.customer, caseIds);
}

/** The cases about which the user is being asked now. */
const asking = new Set<number>();

/** While the user is being asked about a case, the case must not be opened. */
export const isAskedAbout = (caseId: number): boolean => asking.has(caseId);

async function ask({ userId, sessionId }: Session, caseId: number): Promise<void> {
  currentSession.require(sessionId);
  if (asking.has(caseId)) return;
  // The open case cannot be deleted. The user is asked when leaving the case.
  if (caseInUse.id() === caseId) return keptCases.add(userId, caseId);
  asking.add(caseId);
  try {
    const units = (await usage.selectUsagesByCaseId(userId, caseId)).filter(isOwn);
    const text = `${message('msgRemoveDeletedCase', caseId)}\n${nameUnits(units)}`.trim();
    await onScreen.question.raise({ text, isDestructive: true }, async (position) => {
      if (position > 0) return keptCases.add(userId, caseId);
      await removeDeletedCase(userId, caseId);
      await onScreen.caseListOutdated.raise();
    });
  } finally {
    asking.delete(caseId);
  }
}

/**
 * Called at the end of a sync. A user who keeps a case is asked again only when leaving that case. If the server's
 * newest list still contains a case, the case was not deleted. The server only failed to send it, so the app shows an
 * error instead of the question.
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

/** Called, for example, if a photo cannot be sent because its case was deleted. */
export async function askAboutDeletedCase(session: Session, caseId: number): Promise<void> {
  if (!(await keptCases.has(session.userId, caseId))) await ask(session, caseId);
}

/**
 * Called if a save finds out that the server has deleted the case. When leaving the case, the user is asked whether to
 * remove it.
 */
export const askWhenLeft = ({ userId, id }: OpenCase): Promise<void> => keptCases.add(userId, id);

export async function askOnLeaving({ userId, id }: OpenCase): Promise<void> {
  if (await keptCases.has(userId, id)) await ask(currentSession.select(), id);
}
