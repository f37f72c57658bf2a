/**
 * Decides whether the next sign-in starts a Case Sync. The user can switch Case Sync off, except before the first
 * sign-in, after a failed sign-in, and after a change of the preferences.
 */
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { isOnline } from '../connectivity.ts';

/** The user can switch Case Sync off only if this entry in local storage is "n". */
const requiredKey = 'refreshData';

export const caseSyncChoice = {
  /** The Case Sync switch on the sign-in page and on the settings page. */
  isOn: true,
  /** True if the preferences have changed. The next sign-in then requires Case Sync, even after a `reset`. */
  isForced: false,

  get isRequired(): boolean {
    return localEntries.getItem(requiredKey) !== 'n';
  },

  require(): void {
    localEntries.setItem(requiredKey, 'y');
  },

  /**
   * Makes the next sign-in require Case Sync. Also forgets that the user has opened the download list from the
   * settings.
   */
  requireAnew(): void {
    caseSyncChoice.require();
    manualDownload.set(false);
  },

  leaveToUser(): void {
    localEntries.setItem(requiredKey, 'n');
  },

  force(): void {
    caseSyncChoice.isOn = true;
    caseSyncChoice.isForced = true;
    caseSyncChoice.require();
  },

  /** Called when the user is signed out. */
  reset(): void {
    caseSyncChoice.isOn = true;
    if (isOnline()) caseSyncChoice.leaveToUser();
  },

  /** Called when the sign-in page opens. */
  startSignIn(): void {
    if (caseSyncChoice.isForced) caseSyncChoice.require();
    caseSyncChoice.isForced = false;
    caseSyncChoice.isOn = true;
  },
};
