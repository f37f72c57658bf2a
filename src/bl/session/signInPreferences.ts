/** The choices of the sign-in preferences. A changed one makes the next sign-in download the cases anew. */
import { defaultPreferences, type Preferences, setUp } from '../../database/session/setUp.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';

const parallelKey = 'parallelDownloadSetting';

/** Whose cases are downloaded. */
export function handleDownloadSwitch(caseDownloads: Preferences['caseDownloads']): void {
  const stored = setUp.get();
  if (!stored || stored.caseDownloads === caseDownloads) return;
  caseSyncChoice.force();
  setUp.change({ caseDownloads, prefsChanged: true });
}

/** A tap on either half of the switch turns it over. */
export function handleOnlineOfflineSwitch(): void {
  const { appMode } = setUp.get() ?? defaultPreferences;
  setUp.change({ appMode: appMode === 'onLine' ? 'offLine' : 'onLine', prefsChanged: true });
}

/** Whether the download list may load several lists at once. */
export const parallelDownload = {
  isOn: (): boolean => localEntries.getItem(parallelKey) === 'true',
  set: (isOn: boolean): void => localEntries.setItem(parallelKey, String(isOn)),
};
