/** Cases that the company has deleted while the user still has something to send in them. He alone can give that up. */
import { failureError } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { removeDeletedCase } from '../../database/case/deleteCases.ts';
import { keptCases } from '../../database/case/keptCases.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { listedStamps } from '../../synchronization/case/listedStamps.ts';
import { onScreen } from '../onScreen.ts';

/** Those that the last upload has come upon. */
const found = new Map<string, ReadonlySet<number>>();

const key = ({ customer, userId }: Session) => `${customer}/${userId}`;

export function noteDeletedCases(session: Session, caseIds: readonly number[]): void {
  found.set(key(session), new Set(caseIds));
  listedStamps.forget(session.customer, caseIds);
}

/**
 * At the end of a sync. Each is asked about once; the user of one that stays is only reminded. One that a list has named
 * since is there all the same: the server had merely failed to send it.
 */
export async function askAboutDeletedCases(session: Session): Promise<void> {
  const { customer, userId, sessionId } = session;
  const caseIds = [...(found.get(key(session)) ?? [])];
  found.delete(key(session));
  const deleted = caseIds.filter((id) => listedStamps.get(customer, id) === undefined);
  if (deleted.length < caseIds.length) {
    await onScreen.notice.raise(failureError([1003, 'msgErrorPoorConnection'], undefined));
  }
  for (const caseId of deleted) {
    currentSession.require(sessionId);
    const question = {
      text: message('msgRemoveDeletedCase', caseId),
      buttons: [label('lbl_yes'), label('lbl_no')],
      isDestructive: true,
    };
    await onScreen.question.raise(question, async (position) => {
      if (position > 0) return keptCases.add(userId, caseId);
      await removeDeletedCase(userId, caseId);
      await onScreen.casesRemoved.raise();
    });
  }
}
