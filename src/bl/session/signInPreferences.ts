/** Changes the sign-in preferences. After most changes, the next sign-in downloads the cases again. */
import { defaultPreferences, type Preferences, setUp } from '../../database/session/setUp.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';

const parallelKey = 'parallelDownloadSetting';

/** Stores which cases the user wants to download, for example only their own. */
export function handleDownloadSwitch(caseDownloads: Preferences['caseDownloads']): void {
  const stored = setUp.get();
  if (!stored || stored.caseDownloads === caseDownloads) return;
  caseSyncChoice.force();
  setUp.change({ caseDownloads, prefsChanged: true });
}

/** The switch has two halves, and a tap on either half calls this. */
export function handleOnlineOfflineSwitch(): void {
  const { appMode } = setUp.get() ?? defaultPreferences;
  setUp.change({ appMode: appMode === 'onLine' ? 'offLine' : 'onLine', prefsChanged: true });
}

export const parallelDownload = {
  isOn: (): boolean => localEntries.getItem(parallelKey) === 'true',
  set: (isOn: boolean): void => localEntries.setItem(parallelKey, String(isOn)),
};
