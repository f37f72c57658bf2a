/** The weeks of the calendar. It asks the server itself, so it reaches beyond the days that the device keeps. */
import type { Dayjs } from 'dayjs';
import { log } from '../../core/log.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import {
  caseHeadersSelectCalendarSchedule,
  type ScheduledCase,
  syncCaseDetailsCaseHeader,
} from '../../synchronization/case/calendarHeadersDownload.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { casePurge } from '../sync/casePurge.ts';

/** So many weeks from the one in which that day lies. A week begins on Sunday. */
export function weeksFrom(day: Dayjs, weeks = 1): CaseWindow {
  const sunday = day.subtract(day.day(), 'day');
  return caseWindow(sunday, sunday.add(7 * weeks - 1, 'day'));
}

/** The cases of these days that the sign-in preferences ask for. The device keeps their headers. */
export async function loadSchedule(days: CaseWindow): Promise<ScheduledCase[]> {
  const { customer, userId, sessionId } = currentSession.select();
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  casePurge.expectCasesOfCalendar();
  const headers = await caseHeadersSelectCalendarSchedule(customer, userId, sessionId, caseDownloads, days);
  syncCaseDetailsCaseHeader(customer, userId, headers).catch(log);
  return headers;
}
