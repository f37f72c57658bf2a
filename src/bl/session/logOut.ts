/**
 * Changes the stored data when the user signs out. The session record stays, so that the same user can sign in off
 * line.
 */
import { log } from '../../core/log.ts';
import { caseViewSort } from '../../database/case/caseViewSort.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { casePurge } from '../sync/casePurge.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';

export function logOut(): void {
  caseSyncChoice.reset();
  caseViewSort.deleteSort(currentSession.select().userId).catch(log);
  casePurge.removeCasesOfCalendar().catch(log);
}
