/** Updates the cases of the given days for the case list. */
import { currentSession } from '../../database/session/currentSession.ts';
import type { CaseWindow } from '../../synchronization/case/caseWindow.ts';
import { casePurge } from '../sync/casePurge.ts';
import { type CaseSyncResult, loadingCaseFromTheServer } from '../sync/caseSync.ts';

async function refresh(origin: 'refresh' | 'daterange', days: CaseWindow): Promise<CaseSyncResult> {
  const result = await loadingCaseFromTheServer(origin, days.start, days.end);
  casePurge.forgetCasesOfCalendar();
  return result;
}

const running = new Map<string, Promise<CaseSyncResult>>();

/** If a sync for the same days is already running, waits for that sync. */
export function refreshCases(origin: 'refresh' | 'daterange', days: CaseWindow): Promise<CaseSyncResult> {
  const key = `${currentSession.select().sessionId} ${days.start} ${days.end}`;
  const run = running.get(key) ?? refresh(origin, days).finally(() => running.delete(key));
  running.set(key, run);
  return run;
}
