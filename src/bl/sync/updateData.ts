/** What the user can ask for on the settings page: the labels anew, or all data of the server anew. */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { login } from '../../database/session/login.ts';
import { manualDownload } from '../../database/sync/manualDownload.ts';
import { isOnline } from '../connectivity.ts';
import { languages, localeName } from '../session/languages.ts';
import { signedIn } from '../session/signedIn.ts';
import { caseSyncChoice } from './caseSyncChoice.ts';
import { downloader } from './downloader.ts';

/** The server says which language the user has by now; for that it wants to be asked as at a sign-in. */
export async function updateLanguage(): Promise<void> {
  if (!isOnline()) throw new NumberedError(2014, message('msgErrorNotAvailableOffline'));
  await languages.resetLabels(signedIn.credentials ?? { customer: '', userName: '', password: '' });
  const session = currentSession.select();
  const record = await login.select(session.userId);
  currentSession.save({ ...session, locale: localeName(record), language: record.language ?? '' });
}

/**
 * The next loading treats the user as new to the device, and fetches every list. Until its own new rows are there, each
 * keeps the old ones.
 */
export async function updateLocalDatabase(): Promise<void> {
  downloader.cleanup();
  if (!isOnline()) throw new NumberedError(2084, message('msgErrorImagingInOfflineMode'));
  caseSyncChoice.leaveToUser();
  manualDownload.set(false);
  const { userId, sessionId } = currentSession.select();
  await historyLogin.beginAnew(userId, sessionId);
}
