/** From the tap on Sign In to the page on which the user begins to work. */
import { confirm } from '../../core/dialogs.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { setUp } from '../../database/session/setUp.ts';
import { downloadStatus } from '../../database/sync/downloadStatus.ts';
import { getUserMetrics } from '../../platform/deviceMetrics.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { checkConnection, isOnline } from '../connectivity.ts';
import { setAppSettings } from '../settings/appSettings.ts';
import { settings } from '../settings/settings.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import { updateLocalDatabase } from '../sync/updateData.ts';
import { account } from './account.ts';
import type { Credentials } from './credentials.ts';
import { idleTimeout } from './idleTimeout.ts';
import { languages } from './languages.ts';
import { login } from './login.ts';
import { verifier } from './offLine.ts';

export type StartPage = 'loadingCaseFromTheServer' | 'home';

interface Situation {
  readonly isOnline: boolean;
  /** The user signs in with Case Sync. */
  readonly withSync: boolean;
  readonly isFirstLogin: boolean;
  readonly isDownloadUnfinished: boolean;
}

/** Cases can only be loaded on line, and there are three reasons to do it. */
export function chooseStartPage(situation: Situation): StartPage {
  const { withSync, isFirstLogin, isDownloadUnfinished } = situation;
  const needsCases = withSync || isFirstLogin || isDownloadUnfinished;
  return situation.isOnline && needsCases ? 'loadingCaseFromTheServer' : 'home';
}

async function readSituation(withSync: boolean): Promise<Situation> {
  const { userId } = currentSession.select();
  try {
    const [isFirstLogin, isDownloadUnfinished] = await Promise.all([
      historyLogin.isFirstLogin(userId),
      downloadStatus.isDownloadUnfinished(userId),
      languages.loadLabelsInto_i18n(),
    ]);
    return { isOnline: isOnline(), withSync, isFirstLogin, isDownloadUnfinished };
  } catch (cause) {
    throw new NumberedError(2101, 'Unable to determine your login status.', { cause });
  }
}

/** The next page needs neither of these to be shown, so it does not wait for them. */
function refreshRecords(): void {
  setAppSettings().catch(log);
  settings.getBranchIdByUserId().then((branches) => {
    account.branches = branches;
  }, log);
}

/** False when the user would rather wait for a network. */
async function agreesToOffLine(): Promise<boolean> {
  const hasSignedInBefore = localEntries.getItem('os') !== null && !caseSyncChoice.isRequired;
  if (!verifier.isStored() && !hasSignedInBefore) {
    localEntries.removeItem('os');
    throw new NumberedError(2109, message('msgLoginOfflineFirstTime'));
  }
  return confirm(2034, message('msgErrorDeviceOfflineInLogin'));
}

/** A sign-in with Case Sync leaves the next one free to go without; not so when it took a second try. */
function noteCaseSync(isRetry: boolean): void {
  if (!caseSyncChoice.isOn || setUp.get()?.appMode !== 'onLine') return;
  if (isRetry) caseSyncChoice.require();
  else if (isOnline()) caseSyncChoice.leaveToUser();
}

/**
 * `credentials` as they were typed; `isRetry` after a failure on the same page. Gives nothing when the user did not
 * get in and knows why; rejects with the message otherwise.
 */
export async function handleSignIn(
  credentials: Credentials,
  isRetry = false,
): Promise<StartPage | undefined> {
  if (checkConnection() !== 'offline') getUserMetrics();
  else if (!(await agreesToOffLine())) return undefined;

  noteCaseSync(isRetry);
  historyLogin.saveUsername(credentials.userName);
  const outcome = await login({ ...credentials, userName: credentials.userName.toLowerCase() });
  if (outcome === 'refused') return undefined;
  // Makes this the user's first sign-in, after which every list is downloaded.
  if (outcome === 'updateLocalDatabase') await updateLocalDatabase();

  const page = chooseStartPage(await readSituation(caseSyncChoice.isOn));
  if (page === 'home' && !idleTimeout.enabled) idleTimeout.start();
  refreshRecords();
  return page;
}
