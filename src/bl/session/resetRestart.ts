/** Brings the device back to its first day, with nothing but the list of its customers, and starts the app again. */
import { log } from '../../core/log.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { customers } from '../../database/session/customers.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { onScreen } from '../onScreen.ts';
import { settings } from '../settings/settings.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import { parallelDownload } from './signInPreferences.ts';

const forgotten = ['lastCatDownloaded', 'lastSync', 'checkLoginInfo'];

/** Which users have signed on through the customer's own sign-on page. */
function clearFirstLoginKeys(): void {
  for (const key of localEntries.keys()) if (key.startsWith('firstLogin')) localEntries.removeItem(key);
}

/**
 * Clearing takes the app version from the device, so that the start which follows wipes the rest. Even if the
 * databases cannot be cleared, nobody is signed in afterwards.
 */
export async function resetRestart(): Promise<void> {
  currentSession.reset();
  customers.selected('');
  historyLogin.saveUsername('');
  setUp.set(defaultPreferences);
  caseSyncChoice.require();
  parallelDownload.set(true);
  forgotten.forEach(localEntries.removeItem);
  clearFirstLoginKeys();
  await customers.deleteAllCustomerSSO().catch(log);
  await settings.clearDatabase();
  await onScreen.restart.raise();
}
