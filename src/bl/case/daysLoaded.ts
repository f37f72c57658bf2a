/** Of which days the server has told the device the cases, so that a day without any can be told from one not asked for. */
import type { Id } from '../../core/id.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { defaultPreferences, type Preferences, setUp } from '../../database/session/setUp.ts';
import { loadedDays } from '../../database/sync/loadedDays.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { eachDay } from './caseDays.ts';

/** The downloads of which any brings all cases of the view. */
function downloadsOf(viewBy: string, userId: Id): string[] {
  if (viewBy === 'scheduled') return ['coverageRep', 'both'];
  // That is also the view of who has his own cases downloaded with those that he covers.
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  if (viewBy === 'all') return caseDownloads === 'both' ? ['all', 'both'] : ['all'];
  return viewBy === String(userId) ? [viewBy, 'both', 'all'] : [viewBy, 'all'];
}

export const daysLoaded = {
  /** Once the cases are there. The days are those that the server was asked for: meanwhile it may be midnight. */
  async note(
    { customer, userId }: Pick<Session, 'customer' | 'userId'>,
    scope: Preferences['caseDownloads'],
    days: CaseWindow,
    salesRepId: Id = userId,
  ): Promise<void> {
    requireOpen(customer);
    await loadedDays.add(userId, scope === 'mine' ? String(salesRepId) : scope, eachDay(days));
  },

  /** The first and the last of these days that have not come; without days, of those of the preferences. */
  async findMissing(viewBy: string, days: CaseWindow = caseWindow()): Promise<CaseWindow | undefined> {
    const { userId } = currentSession.select();
    const isLoaded = await loadedDays.select(userId, downloadsOf(viewBy, userId));
    const missing = eachDay(days).filter((day) => !isLoaded(day));
    return missing[0] && caseWindow(missing[0], missing.at(-1));
  },
};
