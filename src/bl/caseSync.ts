/**
 * Whether the next sign-in downloads the cases anew. The user may go without, but not before a sign-in with it has
 * begun, nor after the preferences have changed.
 */
import { isOnline } from '../core/connectivity.ts';
import { shared } from '../core/sharedState.ts';
import { localEntries } from '../platform/localStorage.ts';

/** "n" leaves the choice to the user; "y" or nothing does not. */
const requiredKey = 'refreshData';

export const caseSync = {
  /** The switch, on the sign-in page and on the settings page. */
  isOn: true,
  /** The preferences changed: both switches are locked until the sign-in page comes in. */
  isForced: false,
  /** The settings page greys its row. */
  isGreyed: false,

  get isRequired(): boolean {
    return localEntries.getItem(requiredKey) !== 'n';
  },

  require(): void {
    localEntries.setItem(requiredKey, 'y');
  },

  /** After a sign-in that went wrong; a download that the user had begun by hand is over too. */
  requireAnew(): void {
    caseSync.require();
    localEntries.setItem('manualDownload', 'n');
  },

  leaveToUser(): void {
    localEntries.setItem(requiredKey, 'n');
  },

  force(): void {
    caseSync.isOn = true;
    caseSync.isForced = true;
    caseSync.require();
  },

  /** When the user leaves the app in good order. Without a network what is stored stays as it is. */
  reset(): void {
    caseSync.isOn = true;
    if (isOnline()) caseSync.leaveToUser();
  },

  /** What the sign-in page begins with. */
  startSignIn(): void {
    if (caseSync.isForced) caseSync.require();
    caseSync.isForced = false;
    caseSync.isOn = true;
  },
};

/** Through single sign-on there is no choice to make, so the row stays grey then. */
export function appModeHide(hide: boolean): void {
  caseSync.isGreyed = hide || shared.isSSOEnabledG;
}
