/**
 * Which cases the case list shows, and in what order. What the user has chosen holds until he signs out; before that
 * the list shows what his sign-in preferences download, by date.
 */
import { log } from '../../core/log.ts';
import { type SortKey, caseViewSort as table } from '../../database/case/caseViewSort.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';

export interface CaseViewChoice {
  readonly sortBy: SortKey;
  /** "all", "scheduled" for the cases that the user covers, or the id of one sales representative. */
  readonly viewBy: string;
  /** Otherwise the view is that of the preferences, which may download less: "all" is then what the device has. */
  readonly isViewChosen: boolean;
}

/** The cases that the sign-in preferences download. */
export function defaultView(): string {
  const { caseDownloads: scope } = setUp.get() ?? defaultPreferences;
  if (scope === 'mine') return String(currentSession.select().userId);
  return scope === 'coverageRep' ? 'scheduled' : 'all';
}

/** Whether all cases of the view come with the preferences. His own and those that he covers are not yet all cases. */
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

  /** When it cannot be stored, the former choice goes on. */
  async set({ sortBy, viewBy, isViewChosen }: CaseViewChoice): Promise<void> {
    await table.save(currentSession.select().userId, sortBy, isViewChosen ? viewBy : '').catch(log);
  },
};
