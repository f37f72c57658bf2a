/**
 * Removes from the device the cases outside the days that the user chose. What the server does not have yet stays,
 * with everything that hangs on it.
 */
import { purgeCases } from '../../database/case/deleteCases.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { isOnline } from '../connectivity.ts';

const calendarKey = 'caseViewCalendar';

export const casePurge = {
  /** Leaves the user's cases of the days of his preferences, and of `spared`. */
  removeOldCases(spared?: CaseWindow): Promise<void> {
    const { start, end } = caseWindow();
    const { userId } = currentSession.select();
    return purgeCases(userId, start.subtract(1, 'day'), end.add(1, 'day'), spared);
  },

  /** From now on the device may hold cases of any week. */
  expectCasesOfCalendar(): void {
    localEntries.setItem(calendarKey, 'y');
  },

  /** Whoever calls this sees to the purge himself, or leaves it to the next synchronisation. */
  forgetCasesOfCalendar(): void {
    localEntries.removeItem(calendarKey);
  },

  /** The calendars download weeks of their own. Without a network those are all that the user can look at. */
  async removeCasesOfCalendar(): Promise<void> {
    if (localEntries.getItem(calendarKey) === null || !isOnline()) return;
    const removed = casePurge.removeOldCases();
    casePurge.forgetCasesOfCalendar();
    await removed;
  },
};
