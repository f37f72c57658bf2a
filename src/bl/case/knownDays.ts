/** Of which days the server has told the device the cases, so that a day without any can be told from one not asked for. */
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

/** The downloads of which any brings all cases of the view. */
function downloadsOf({ viewBy, isViewChosen }: View, userId: Id): string[] {
  if (viewBy === 'scheduled') return ['coverageRep', 'both'];
  // Unless he has chosen it, that is also the view of who has his own cases downloaded with those that he covers.
  if (viewBy === 'all') return isViewChosen || isDownloadedView(viewBy) ? ['all'] : ['all', 'both'];
  return viewBy === String(userId) ? [viewBy, 'both', 'all'] : [viewBy, 'all'];
}

export interface KnownDays {
  /** Whether the device has been told all cases of the day. */
  readonly isLoaded: (day: Dayjs) => boolean;
  /** The days in question, which a refresh asks for. */
  readonly days: CaseWindow;
}

/** Of these days, both ends with them, the first and the last that have not come. */
export function missingDays({ isLoaded }: KnownDays, { start, end }: CaseWindow): CaseWindow | undefined {
  let [first, last] = [start, end];
  while (!first.isAfter(last) && isLoaded(first)) first = first.add(1, 'day');
  while (last.isAfter(first) && isLoaded(last)) last = last.subtract(1, 'day');
  return first.isAfter(last) ? undefined : { start: first, end: last };
}

export const knownDays = {
  /** Once the cases are there. The days are those that the server was asked for: meanwhile it may be midnight. */
  async note(
    { customer, userId }: User,
    scope: Preferences['caseDownloads'],
    days: CaseWindow,
    salesRepId: Id = userId,
  ): Promise<void> {
    requireOpen(customer);
    await loadedDays.add(userId, scope === 'mine' ? String(salesRepId) : scope, eachDay(days));
  },

  /** Without days, those of the preferences are in question. */
  async read(view: View, days: CaseWindow = caseWindow()): Promise<KnownDays> {
    const { userId } = currentSession.select();
    return { isLoaded: await loadedDays.select(userId, downloadsOf(view, userId)), days };
  },
};
