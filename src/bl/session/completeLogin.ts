/**
 * Completes a sign-in after the server has accepted the user: stores the login record and the settings, opens the
 * session, and checks whether the password fulfils the rules of the branch.
 */
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { within } from '../../core/timeLimit.ts';
import { version } from '../../core/version.ts';
import { isCuredByNewTables } from '../../database/DatabaseError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { customers } from '../../database/session/customers.ts';
import { historyLogin } from '../../database/session/historyLogin.ts';
import { type LoginRecord, login } from '../../database/session/login.ts';
import { defaultPreferences, setUp } from '../../database/session/setUp.ts';
import { type BranchSettings, settings } from '../../database/settings/settings.ts';
import { wipeAtNextStart } from '../../database/start.ts';
import { openInBrowser } from '../../platform/browser.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { methods } from '../../synchronization/methods.ts';
import { settingsDownloads } from '../../synchronization/settings/settingsDownloads.ts';
import { onScreen } from '../onScreen.ts';
import { setAppSettings } from '../settings/appSettings.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import { account } from './account.ts';
import type { Attempt } from './attempt.ts';
import type { Credentials } from './credentials.ts';
import { admittedRole } from './loginRecord.ts';
import { logOut } from './logOut.ts';
import { orOffLine } from './offLine.ts';
import { checkExpiry, isStrong } from './passwordRules.ts';
import { openSession } from './session.ts';

export type LoginOutcome =
  | 'signedIn'
  /** Signed in without the server. */
  | 'offLine'
  /** Signed in, but the user wants to download all lists again first. */
  | 'updateLocalDatabase'
  /** Not signed in. The user has already seen the reason. */
  | 'refused';

/** Seconds after a complete download until the user is asked to download all lists again. */
const reminderAfter = 7 * 86_400;
/** Milliseconds to wait for the settings. Off line, the app can use the stored settings instead. */
const settingsTimeLimits = { onLine: 30_000, offLine: 5000 };

/** Lets technical representatives download all cases, because they have no cases of their own. */
function chooseCasesForRole(record: LoginRecord): void {
  const scope = setUp.get()?.caseDownloads;
  if (admittedRole(record) === 'techRep' && scope !== 'all' && scope !== 'coverageRep') {
    setUp.change({ caseDownloads: 'all', prefsChanged: false });
  }
}

/**
 * Called if the login record cannot be stored. If the database is faulty, the app restarts with new tables, which keep
 * only unsent work. New tables would not help if the device is full.
 */
async function startOver(error: unknown): Promise<'refused'> {
  caseSyncChoice.requireAnew();
  if (!isCuredByNewTables(error)) return 'refused';
  await onScreen.notice.raise(new NumberedError(1007, message('msgErrorLoginSave')));
  await wipeAtNextStart().catch(log);
  await onScreen.restart.raise();
  return 'refused';
}

async function downloadSettings({ customer, userId, sessionId }: LoginRecord) {
  await failingWith([1131, 'msgErrorDownloadingMfgr'], () =>
    settingsDownloads.settings(customer, userId, sessionId),
  );
  return failingWith([1130, 'msgErrorDownloadingMfgr'], async () => {
    await settingsDownloads.defaultManufacturer(customer, userId, sessionId);
    return settings.select(userId);
  });
}

/**
 * Returns the settings of the user's first branch, or `offLine` if the download fails and the user continues with the
 * stored settings.
 */
async function refreshSettings(
  record: LoginRecord,
  attempt: Attempt,
  outOfDate: boolean,
): Promise<BranchSettings | undefined | 'offLine'> {
  const { appMode } = setUp.get() ?? defaultPreferences;
  const refresh = () =>
    failingWith([1131, 'msgErrorDownloadingMfgr'], () =>
      within(settingsTimeLimits[appMode], downloadSettings(record)),
    );
  if (appMode === 'onLine') return outOfDate ? refresh() : orOffLine(refresh, record, attempt);
  return refresh().catch((error: unknown) => {
    log(error);
    return 'offLine';
  });
}

function reportDevice({ customer, sessionId }: LoginRecord): void {
  void methods.updateDeviceInfo({
    customer,
    sessionId,
    deviceOsVersion: localEntries.getItem('os'),
    deviceModel: localEntries.getItem('device'),
    deviceCarrier: localEntries.getItem('carrier'),
    hhAppVersion: version,
  });
}

function resetPassword(): void {
  logOut();
  currentSession.reset();
  customers.selected('');
  setUp.set(defaultPreferences);
  openInBrowser(account.resetPasswordURL);
}

const passwordQuestions = {
  weak: { number: 2078, text: 'msgPasswordNotStrong' },
  expired: { number: 2078, text: 'msgPasswordExpired' },
  expiresSoon: { number: 2077, text: 'msgResetPassword' },
};

/**
 * Asks whether the user wants to set a new password now. A user who declines is signed in only if the password is
 * strong and has not expired yet.
 */
async function askForPassword(
  state: keyof typeof passwordQuestions,
  { userId, sessionId }: LoginRecord,
  ask: Attempt['ask'],
): Promise<LoginOutcome> {
  const { number, text } = passwordQuestions[state];
  const wantsReset = await ask(number, message(text));
  if (!wantsReset && state === 'expiresSoon') return 'signedIn';
  await historyLogin.removeLatestSession(userId, sessionId);
  if (wantsReset) resetPassword();
  return 'refused';
}

function passwordState(
  { passwordLastSet }: LoginRecord,
  { password, isSignedOn }: Credentials,
  branch?: BranchSettings,
) {
  if (branch?.useStrongPassword !== 1 || isSignedOn) return 'valid';
  return isStrong(password) ? checkExpiry(passwordLastSet, branch) : 'weak';
}

async function remindOfSync(ask: Attempt['ask']): Promise<LoginOutcome> {
  const lastSync = Number(localEntries.getItem('lastSync'));
  if (!lastSync || Math.floor(Date.now() / 1000) - lastSync <= reminderAfter) return 'signedIn';
  if (await ask(2088, message('msgSyncReminder'))) return 'updateLocalDatabase';
  void onScreen.notice.raise(new NumberedError(2094, message('msgUpdateSyncLater')));
  return 'signedIn';
}

/** `outOfDate`: true if the app is too old. The user's data are then stored, but the user is not signed in. */
export async function completeLogin(
  record: LoginRecord,
  credentials: Credentials,
  attempt: Attempt,
  outOfDate = false,
): Promise<LoginOutcome> {
  chooseCasesForRole(record);
  account.set(record);
  try {
    await login.save(record);
  } catch (error) {
    return startOver(error);
  }
  const branch = await refreshSettings(record, attempt, outOfDate);
  attempt.signal.throwIfAborted();
  openSession(record, credentials.userName, outOfDate);
  setAppSettings().catch(log);
  // Do not ask for a new password or a download, because both need the server.
  if (branch === 'offLine') return 'offLine';
  reportDevice(record);

  const state = passwordState(record, credentials, branch);
  if (state !== 'valid') return askForPassword(state, record, attempt.ask);
  if (!outOfDate) return remindOfSync(attempt.ask);
  // Do not count this sign-in. If this is the user's first sign-in, the next sign-in must still download all lists.
  await historyLogin.removeLatestSession(record.userId, record.sessionId);
  return 'refused';
}
