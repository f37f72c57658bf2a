/** Whether the user works through the download list by hand. A finished download then leads back to the settings. */
import { localEntries } from '../../platform/localStorage.ts';

const key = 'manualDownload';

export const manualDownload = {
  isOn: (): boolean => localEntries.getItem(key) === 'y',
  set: (isOn: boolean): void => localEntries.setItem(key, isOn ? 'y' : 'n'),
};
