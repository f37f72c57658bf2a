/** Brings the device back to its first day, with nothing but the list of its customers, and starts the app again. */
import { background } from '../core/background.ts';
import { log } from '../core/log.ts';
import { shared } from '../core/sharedState.ts';
import { historyLogin } from '../database/customer/historyLogin.ts';
import { customers } from '../database/default/customers.ts';
import { currentSession } from '../database/localStorage/currentSession.ts';
import { defaultPreferences, setUp } from '../database/localStorage/setUp.ts';
import { localEntries } from '../platform/localStorage.ts';
import { caseSync } from './caseSync.ts';
import { settings } from './settings.ts';

const forgotten = ['lastCatDownloaded', 'lastSync', 'manualDownload', 'checkLoginInfo'];

/** Which users have signed on through the customer's own sign-on page. */
export function clearFirstLoginKeys(): void {
  for (const key of localEntries.keys()) if (key.startsWith('firstLogin')) localEntries.removeItem(key);
}

let restart: () => Promise<void> = async () => undefined;

/** Says how the app starts, which is not the logic's business. */
export function restartWith(start: () => Promise<void>): void {
  restart = start;
}

/**
 * Clearing takes the app version from the device, so that the start which follows wipes the rest. Even if the
 * databases cannot be cleared, nobody is signed in afterwards.
 */
export async function resetRestart(): Promise<void> {
  background.show();
  try {
    currentSession.reset();
    customers.selected('');
    historyLogin.saveUsername('');
    setUp.set(defaultPreferences);
    caseSync.require();
    localEntries.setItem('parallelDownloadSetting', 'true');
    forgotten.forEach(localEntries.removeItem);
    clearFirstLoginKeys();
    await customers.deleteAllCustomerSSO().catch(log);
    await settings.clearDatabase(false, true);
    shared.isResetProcessed = true;
    await restart();
  } finally {
    background.hide();
  }
}
