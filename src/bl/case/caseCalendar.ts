/**
 * Loads the weeks of the calendar from the server, so that the calendar also shows cases that are not on the device.
 */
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

/** Returns whole weeks from Sunday on, beginning with the week that contains `day`. */
export function weeksFrom(day: Dayjs, weeks = 1): CaseWindow {
  const sunday = day.subtract(day.day(), 'day');
  return caseWindow(sunday, sunday.add(7 * weeks - 1, 'day'));
}

/** Downloads the headers of the cases on these days. The user's preferences say whose cases are downloaded. */
export async function loadSchedule(days: CaseWindow): Promise<ScheduledCase[]> {
  const { customer, userId, sessionId } = currentSession.select();
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  casePurge.expectCasesOfCalendar();
  const headers = await caseHeadersSelectCalendarSchedule(customer, userId, sessionId, caseDownloads, days);
  syncCaseDetailsCaseHeader(customer, userId, headers).catch(log);
  return headers;
}
