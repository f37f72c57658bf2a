/** Runs all steps of a sign-in, from the tap on Sign In to the first page. */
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

/** The page to open after the sign-in. `login` means that the sign-in was refused and the user has seen the reason. */
export type StartPage = 'loadingCaseFromTheServer' | 'home' | 'login';

/** Loads the labels. Returns true if data must be downloaded before the user can work. */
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

/** Runs in the background, because the next page can open without the settings and the branches. */
function refreshRecords(): void {
  setAppSettings().catch(log);
  settings.getBranchIdByUserId().then((branches) => {
    account.branches = branches;
  }, log);
}

/** Allows the user to switch Case Sync off at the next sign-in, unless an earlier sign-in has failed. */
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

/** Answers that still arrive from the server are ignored. */
export function cancelSignIn(): void {
  running?.controller.abort();
  running = undefined;
}

const isSame = (one: Credentials, other: Credentials) =>
  one.customer === other.customer && one.userName === other.userName && one.password === other.password;

/**
 * Returns the page to open. Returns undefined if the sign-in was cancelled, or if the user does not want to work off
 * line. Rejects with a message for the user.
 *
 * A second tap with the same name and password waits for the running sign-in. With another name or password, the
 * running sign-in is cancelled. `isRetry`: true if a sign-in has failed since the page was opened.
 */
export function handleSignIn(
  entered: Credentials,
  ask: Attempt['ask'],
  isRetry = false,
): Promise<StartPage | undefined> {
  // The keyboard of a phone often adds a blank to the name.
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
