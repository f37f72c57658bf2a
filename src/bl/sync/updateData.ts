/** Lets the user download the labels or all lists again. */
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

/**
 * Downloads the labels of the user's present language. The server sends the language only in its answer to a sign-in,
 * so this request needs the user's password.
 */
export async function updateLanguage(): Promise<void> {
  if (!isOnline()) throw new NumberedError(2014, message('msgErrorNotAvailableOffline'));
  await languages.resetLabels(signedIn.credentials ?? { customer: '', userName: '', password: '' });
  const session = currentSession.select();
  const record = await login.select(session.userId);
  currentSession.save({ ...session, locale: localeName(record), language: record.language ?? '' });
}

/**
 * Makes the next sync download all lists, as for a new user. Each list keeps its old entries until the new entries are
 * stored.
 */
export async function updateLocalDatabase(): Promise<void> {
  downloader.cleanup();
  if (!isOnline()) throw new NumberedError(2084, message('msgErrorImagingInOfflineMode'));
  caseSyncChoice.leaveToUser();
  manualDownload.set(false);
  const { userId, sessionId } = currentSession.select();
  await historyLogin.beginAnew(userId, sessionId);
}
