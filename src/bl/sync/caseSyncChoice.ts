/**
 * Whether the next sign-in downloads the cases anew. The user may go without, but not before a sign-in with it has
 * begun, nor after the preferences have changed.
 */
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { isOnline } from '../connectivity.ts';

/** "n" leaves the choice to the user; "y" or nothing does not. */
const requiredKey = 'refreshData';

export const caseSyncChoice = {
  /** The switch, on the sign-in page and on the settings page. */
  isOn: true,
  /** The preferences changed: both switches are locked until the sign-in page comes in. */
  isForced: false,

  get isRequired(): boolean {
    return localEntries.getItem(requiredKey) !== 'n';
  },

  require(): void {
    localEntries.setItem(requiredKey, 'y');
  },

  /** After a sign-in that went wrong; a download that the user had begun by hand is over too. */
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

  /** When the user leaves the app in good order. Without a network what is stored stays as it is. */
  reset(): void {
    caseSyncChoice.isOn = true;
    if (isOnline()) caseSyncChoice.leaveToUser();
  },

  /** What the sign-in page begins with. */
  startSignIn(): void {
    if (caseSyncChoice.isForced) caseSyncChoice.require();
    caseSyncChoice.isForced = false;
    caseSyncChoice.isOn = true;
  },
};
