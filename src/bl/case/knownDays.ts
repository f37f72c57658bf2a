/**
 * Remembers the days for which all cases were downloaded. So the app can distinguish a day without cases from a day
 * whose cases were not downloaded.
 */
import type { Dayjs } from 'dayjs';
import type { Id } from '../../core/id.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession, type User } from '../../database/session/currentSession.ts';
import type { Preferences } from '../../database/session/setUp.ts';
import { loadedDays } from '../../database/sync/loadedDays.ts';
import { type CaseWindow, caseWindow } from '../../synchronization/case/caseWindow.ts';
import { eachDay } from './caseDays.ts';
import { type CaseViewChoice, isDownloadedView } from './caseViewSort.ts';

type View = Pick<CaseViewChoice, 'viewBy' | 'isViewChosen'>;

/** Returns the kinds of download that contain all cases of the view. */
function downloadsOf({ viewBy, isViewChosen }: View, userId: Id): string[] {
  if (viewBy === 'scheduled') return ['coverageRep', 'both'];
  // A view "all" that the user has not chosen can also mean the preference `both`. See `isDownloadedView`.
  if (viewBy === 'all') return isViewChosen || isDownloadedView(viewBy) ? ['all'] : ['all', 'both'];
  return viewBy === String(userId) ? [viewBy, 'both', 'all'] : [viewBy, 'all'];
}

export interface KnownDays {
  /** True if all cases of the day were downloaded. */
  readonly isLoaded: (day: Dayjs) => boolean;
  /** The days that the page shows, and that a refresh downloads. */
  readonly days: CaseWindow;
}

/** Returns the range from the first to the last unknown day, or undefined if all days are known. */
export function missingDays({ isLoaded }: KnownDays, { start, end }: CaseWindow): CaseWindow | undefined {
  let [first, last] = [start, end];
  while (!first.isAfter(last) && isLoaded(first)) first = first.add(1, 'day');
  while (last.isAfter(first) && isLoaded(last)) last = last.subtract(1, 'day');
  return first.isAfter(last) ? undefined : { start: first, end: last };
}

export const knownDays = {
  /**
   * Remembers that all cases of these days are stored. Pass the days of the request. Do not calculate the days again,
   * because midnight may have passed.
   */
  async note(
    { customer, userId }: User,
    scope: Preferences['caseDownloads'],
    days: CaseWindow,
    salesRepId: Id = userId,
  ): Promise<void> {
    requireOpen(customer);
    await loadedDays.add(userId, scope === 'mine' ? String(salesRepId) : scope, eachDay(days));
  },

  /** If `days` is missing, the range comes from the user's preferences. */
  async read(view: View, days: CaseWindow = caseWindow()): Promise<KnownDays> {
    const { userId } = currentSession.select();
    return { isLoaded: await loadedDays.select(userId, downloadsOf(view, userId)), days };
  },
};
