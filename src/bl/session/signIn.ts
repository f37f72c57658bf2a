/** From the tap on Sign In to the page on which the user begins to work. */
import { log } from '../../core/log.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { setUp } from '../../database/session/setUp.ts';
import { downloadStatus } from '../../database/sync/downloadStatus.ts';
import { getUserMetrics } from '../../platform/deviceMetrics.ts';
import { interruptedVisit } from '../case/interruptedVisit.ts';
import { checkConnection, isOnline } from '../connectivity.ts';
import { setAppSettings } from '../settings/appSettings.ts';
import { settings } from '../settings/settings.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import { updateLocalDatabase } from '../sync/updateData.ts';
import { account } from './account.ts';
import type { Attempt } from './attempt.ts';
import type { Credentials } from './credentials.ts';
import { idleTimeout } from './idleTimeout.ts';
import { languages } from './languages.ts';
import { login } from './login.ts';
import { agreesToOffLine, orOffLine } from './offLine.ts';
import { signedIn } from './signedIn.ts';

/** The sign-in page again for a user who did not get in, and knows why. */
export type StartPage = 'loadingCaseFromTheServer' | 'home' | 'login';

/** The user has asked for the cases of the server, or lacks more than those. */
async function needsLoading(): Promise<boolean> {
  const { userId } = currentSession.select();
  try {
    const [isFirstLogin, isDownloadUnfinished] = await Promise.all([
      historyLogin.isFirstLogin(userId),
      downloadStatus.isDownloadUnfinished(userId),
      languages.loadLabelsInto_i18n(),
    ]);
    return caseSyncChoice.isOn || isFirstLogin || isDownloadUnfinished;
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

/** A sign-in with Case Sync leaves the next one free to go without; not so when it took a second try. */
function noteCaseSync(isRetry: boolean): void {
  if (!caseSyncChoice.isOn || setUp.get()?.appMode !== 'onLine') return;
  if (isRetry) caseSyncChoice.require();
  else if (isOnline()) caseSyncChoice.leaveToUser();
}

async function signIn(
  credentials: Credentials,
  isRetry: boolean,
  attempt: Attempt,
): Promise<StartPage | undefined> {
  if (checkConnection() !== 'offline') getUserMetrics();
  else if (!(await agreesToOffLine(attempt))) return undefined;

  noteCaseSync(isRetry);
  const outcome = await login({ ...credentials, userName: credentials.userName.toLowerCase() }, attempt);
  if (!outcome) return undefined;
  if (outcome === 'refused') return 'login';
  historyLogin.saveUsername(credentials.userName);
  await interruptedVisit.signIn(currentSession.select());
  // Makes this the user's first sign-in, after which every list is downloaded.
  if (outcome === 'updateLocalDatabase') await updateLocalDatabase();

  const next =
    outcome === 'offLine' || !isOnline()
      ? outcome
      : await orOffLine(needsLoading, currentSession.select(), attempt);
  const page = next === true ? 'loadingCaseFromTheServer' : 'home';
  attempt.signal.throwIfAborted();
  Object.assign(signedIn, { credentials, isOffLine: next === 'offLine' });
  if (page === 'home' && !idleTimeout.enabled) idleTimeout.start();
  refreshRecords();
  return page;
}

interface Running {
  readonly credentials: Credentials;
  readonly controller: AbortController;
  readonly page: Promise<StartPage | undefined>;
}

let running: Running | undefined;

/** Whoever is about to be signed in is not any more: what the server still answers changes nothing. */
export function cancelSignIn(): void {
  running?.controller.abort();
  running = undefined;
}

const isSame = (one: Credentials, other: Credentials) =>
  one.customer === other.customer && one.userName === other.userName && one.password === other.password;

/**
 * `isRetry` after a failure on the same page. A phone's keyboard adds a blank to the name. Two taps are one sign-in, but another
 * user's takes the place of one that still waits for the server. Gives nothing for a sign-in that does not go on, and
 * rejects with the message for the user.
 */
export function handleSignIn(
  entered: Credentials,
  ask: Attempt['ask'],
  isRetry = false,
): Promise<StartPage | undefined> {
  const credentials = { ...entered, userName: entered.userName.trim() };
  if (running && isSame(running.credentials, credentials)) return running.page;
  cancelSignIn();
  const controller = new AbortController();
  const attempt = { signal: controller.signal, ask, lastUser: currentSession.select() };
  const page = signIn(credentials, isRetry, attempt)
    .catch((error: unknown) => {
      if (controller.signal.aborted) return undefined;
      throw error;
    })
    .finally(() => {
      if (running?.controller === controller) running = undefined;
    });
  running = { credentials, controller, page };
  return page;
}
