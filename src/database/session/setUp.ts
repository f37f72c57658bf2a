/** The sign-in preferences: which cases are downloaded, and whether the app works on line. */
import { readRecord, writeRecord } from '../storedRecord.ts';

const key = 'setUp';

export interface Preferences {
  /** Whose cases are downloaded: the user's own, those that the user covers for others, both, or all cases. */
  readonly caseDownloads: 'mine' | 'coverageRep' | 'both' | 'all';
  readonly appMode: 'onLine' | 'offLine';
  /** True if the items in the kits of the cases are downloaded too. */
  readonly kitDownloads: boolean;
  /** How many days before today are downloaded. `caseRangeEnd`: how many days after today. */
  readonly caseRangeStart: number;
  readonly caseRangeEnd: number;
  /**
   * True if the preferences have changed since the cases were refreshed. The next online sign-in then refreshes the
   * cases.
   */
  readonly prefsChanged: boolean;
}

export const defaultPreferences: Preferences = {
  caseDownloads: 'mine',
  appMode: 'onLine',
  kitDownloads: true,
  caseRangeStart: 0,
  caseRangeEnd: 0,
  prefsChanged: false,
};

/** The format in local storage, with a flag for each choice. */
interface StoredPreferences {
  readonly caseDownloadsMine: boolean;
  readonly caseDownloadsAll: boolean;
  readonly caseDownloadsCoverageRep: boolean;
  readonly caseDownloadsBoth: boolean;
  readonly appModeOnLine: boolean;
  readonly appModeOffLine: boolean;
  readonly kitDownloads: boolean;
  readonly caseRangeStart: number;
  readonly caseRangeEnd: number;
  readonly prefsChanged: boolean;
}

function caseDownloads(stored: Partial<StoredPreferences>): Preferences['caseDownloads'] {
  if (stored.caseDownloadsMine) return 'mine';
  if (stored.caseDownloadsCoverageRep) return 'coverageRep';
  return stored.caseDownloadsBoth ? 'both' : 'all';
}

export const setUp = {
  /** Returns undefined if no preferences have been stored. The app then works on line. */
  get(): Preferences | undefined {
    const stored = readRecord<StoredPreferences>(key);
    if (!stored) return undefined;
    const { kitDownloads = true, caseRangeStart = 0, caseRangeEnd = 0, prefsChanged = false } = stored;
    return {
      caseDownloads: caseDownloads(stored),
      appMode: stored.appModeOffLine ? 'offLine' : 'onLine',
      kitDownloads,
      caseRangeStart,
      caseRangeEnd,
      prefsChanged,
    };
  },

  set({ caseDownloads, appMode, ...rest }: Preferences): void {
    writeRecord<StoredPreferences>(key, {
      caseDownloadsMine: caseDownloads === 'mine',
      caseDownloadsAll: caseDownloads === 'all',
      caseDownloadsCoverageRep: caseDownloads === 'coverageRep',
      caseDownloadsBoth: caseDownloads === 'both',
      appModeOnLine: appMode === 'onLine',
      appModeOffLine: appMode === 'offLine',
      ...rest,
    });
  },

  change(changes: Partial<Preferences>): void {
    setUp.set({ ...(setUp.get() ?? defaultPreferences), ...changes });
  },
};

const scopeCodes = { mine: 'SR', coverageRep: 'CR', both: 'SR/CR', all: 'All' };

/** Returns the preferences in one line, such as "SR, -0 +7, On-line". */
export function summarisePreferences(preferences: Preferences): string {
  const { caseRangeStart, caseRangeEnd, appMode } = preferences;
  const mode = appMode === 'onLine' ? 'On-line' : 'Off-line';
  return `${scopeCodes[preferences.caseDownloads]}, -${caseRangeStart} +${caseRangeEnd}, ${mode}`;
}
