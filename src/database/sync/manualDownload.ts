/**
 * True if the user has opened the download list from the settings. After the download, the app then returns to the
 * settings.
 */
import { localEntries } from '../../platform/localStorage.ts';

const key = 'manualDownload';

export const manualDownload = {
  isOn: (): boolean => localEntries.getItem(key) === 'y',
  set: (isOn: boolean): void => localEntries.setItem(key, isOn ? 'y' : 'n'),
};
