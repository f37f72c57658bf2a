/** Deletes the cases outside the range of days in the user's preferences. Unsent cases are kept with all their data. */
import { purgeCases } from '../../database/case/deleteCases.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { isOnline } from '../connectivity.ts';

const calendarKey = 'caseViewCalendar';

export const casePurge = {
  /** Deletes cases outside the date range of the user's preferences, except for cases on the `spared` days. */
  removeOldCases(spared?: CaseWindow): Promise<void> {
    const { start, end } = caseWindow();
    const { userId } = currentSession.select();
    return purgeCases(userId, start.subtract(1, 'day'), end.add(1, 'day'), spared);
  },

  /**
   * Call this before you download cases outside the date range of the user's preferences, for example for the calendar.
   * `removeCasesOfCalendar` deletes these cases later.
   */
  expectCasesOfCalendar(): void {
    localEntries.setItem(calendarKey, 'y');
  },

  /** After this call, `removeCasesOfCalendar` does nothing. The next sync deletes the cases of the calendar anyway. */
  forgetCasesOfCalendar(): void {
    localEntries.removeItem(calendarKey);
  },

  /**
   * Deletes the cases that only the calendar has downloaded. Does nothing off line, because the user could not download
   * these cases again.
   */
  async removeCasesOfCalendar(): Promise<void> {
    if (localEntries.getItem(calendarKey) === null || !isOnline()) return;
    const removed = casePurge.removeOldCases();
    casePurge.forgetCasesOfCalendar();
    await removed;
  },
};
