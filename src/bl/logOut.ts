/**
 * What leaving the app does to the device's data. The session record stays, so that the same user can sign in off
 * line.
 */
import { log } from '../core/log.ts';
import { caseViewSort } from '../database/customer/caseViewSort.ts';
import { currentSession } from '../database/localStorage/currentSession.ts';
import { casePurge } from './casePurge.ts';
import { caseSyncChoice } from './caseSyncChoice.ts';

export function logOut(): void {
  caseSyncChoice.reset();
  caseViewSort.deleteSort(currentSession.select().userId).catch(log);
  casePurge.removeCasesOfCalendar().catch(log);
}
