/** Deletes everything on the device except for the list of companies, and starts the app again. */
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

/** Forgets which users have signed in on a sign-on page of their company. */
function clearFirstLoginKeys(): void {
  for (const key of localEntries.keys()) if (key.startsWith('firstLogin')) localEntries.removeItem(key);
}

/**
 * Clears the session before the databases, so that nobody is signed in afterwards, even if the databases cannot be
 * deleted. `clearDatabase` also deletes the stored app version, so that the next start deletes the remaining data.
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
