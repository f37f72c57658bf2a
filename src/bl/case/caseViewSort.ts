/**
 * Remembers which cases the case list shows, and in which order, until the user signs out. By default, the list shows
 * the cases that are downloaded according to the user's preferences, sorted by date.
 */
import { log } from '../../core/log.ts';
import { type SortKey, caseViewSort as table } from '../../database/case/caseViewSort.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';

export interface CaseViewChoice {
  readonly sortBy: SortKey;
  /**
   * "all" for all cases on the device, "scheduled" for the cases that the user covers for others, or the id of one
   * sales representative.
   */
  readonly viewBy: string;
  /** False if the view comes from the user's preferences. */
  readonly isViewChosen: boolean;
}

export function defaultView(): string {
  const { caseDownloads: scope } = setUp.get() ?? defaultPreferences;
  if (scope === 'mine') return String(currentSession.select().userId);
  return scope === 'coverageRep' ? 'scheduled' : 'all';
}

/**
 * True if each sync downloads all cases of the view. False for the preference `both`: its view is named "all", too, but
 * each sync downloads only the user's own cases and the cases that the user covers.
 */
export function isDownloadedView(viewBy: string): boolean {
  const { caseDownloads } = setUp.get() ?? defaultPreferences;
  return caseDownloads !== 'both' && viewBy === defaultView();
}

export const caseViewSort = {
  async get(): Promise<CaseViewChoice> {
    const stored = await table.select(currentSession.select().userId).catch(log);
    return {
      sortBy: stored?.sortBy ?? 'C_procDateTime',
      viewBy: stored?.viewBy || defaultView(),
      isViewChosen: Boolean(stored?.viewBy),
    };
  },

  /** If the choice cannot be stored, the list keeps its old view and order. */
  async set({ sortBy, viewBy, isViewChosen }: CaseViewChoice): Promise<void> {
    await table.save(currentSession.select().userId, sortBy, isViewChosen ? viewBy : '').catch(log);
  },
};
