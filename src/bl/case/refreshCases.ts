/** Brings the cases of some days up to date, for the case list. */
import { failingWith } from '../../core/failures.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { CaseWindow } from '../../synchronization/case/caseWindow.ts';
import { casePurge } from '../sync/casePurge.ts';
import { type CaseSyncResult, loadingCaseFromTheServer } from '../sync/caseSync.ts';
import { caseView } from './caseView.ts';
import { caseViewSort, defaultView } from './caseViewSort.ts';

/** The cases that the user covers come with those of the preferences. */
export async function refreshView(viewBy: string, days?: CaseWindow): Promise<void> {
  if (viewBy === 'all') await caseView.viewCasesByAll(days);
  else if (viewBy !== 'scheduled') await caseView.viewCasesByRep(viewBy, days);
}

async function refresh(origin: 'refresh' | 'daterange', days: CaseWindow): Promise<CaseSyncResult> {
  const result = await loadingCaseFromTheServer(origin, days.start, days.end);
  casePurge.forgetCasesOfCalendar();
  // That has removed the cases which the preferences do not ask for, and they may be those on the page.
  const { viewBy } = await caseViewSort.get();
  if (viewBy !== defaultView())
    await failingWith([1073, 'msgErrorLoadingCases'], () => refreshView(viewBy, days));
  return result;
}

const running = new Map<string, Promise<CaseSyncResult>>();

/** Who asks again for the same days while they are under way waits for the same run. */
export function refreshCases(origin: 'refresh' | 'daterange', days: CaseWindow): Promise<CaseSyncResult> {
  const key = `${currentSession.select().sessionId} ${days.start} ${days.end}`;
  const run = running.get(key) ?? refresh(origin, days).finally(() => running.delete(key));
  running.set(key, run);
  return run;
}
