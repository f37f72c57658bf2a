/**
 * Checks the name and the password of a user, with the server or with the data on the device, and opens the session.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { version } from '../../core/version.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { LoginRecord } from '../../database/session/login.ts';
import { setUp } from '../../database/session/setUp.ts';
import { device } from '../../platform/device.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { watchSleep } from '../../platform/sleep.ts';
import { onScreen } from '../onScreen.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import type { Attempt } from './attempt.ts';
import { completeLogin, type LoginOutcome } from './completeLogin.ts';
import { type Credentials, refusal, requestLogin, signInValues } from './credentials.ts';
import { admittedRole, readLoginReply } from './loginRecord.ts';
import { OutdatedVersion } from './newerVersion.ts';
import { agreesToOffLine, inOffLineMode, loginOffLine, signInOffLine, verifier } from './offLine.ts';
import { isVersionLater } from './version.ts';

const mostAttempts = 6;
/** Milliseconds for all attempts together. */
const totalTimeLimit = 30_000;

function missingValue({ customer, userName, password }: Credentials): string | undefined {
  const [hasCustomer, hasName, hasPassword] = [customer, userName, password].map(
    (text) => text.trim() !== '',
  );
  if (!hasCustomer) return 'msgCustomerRequired';
  if (!hasName && !hasPassword) return 'userNamePasswordRequired';
  return hasName && hasPassword ? undefined : 'msgLoginFailure';
}

function checkRole(record: LoginRecord): void {
  if (!admittedRole(record)) throw new NumberedError(2079, message('msgInvalidLoginRole'));
}

type Answer = LoginRecord | 'wrongPassword' | 'noServer';

/** Returns `noServer` if there is no usable answer, so that the request is repeated. */
async function requestRecord(credentials: Credentials, timeLimit: number): Promise<Answer> {
  const { status, data } = await requestLogin(credentials, device.platform, timeLimit);
  if (data === null) return 'wrongPassword';
  if (status !== STATUS_CODE.OK || typeof data !== 'object') return 'noServer';
  const record = readLoginReply(data, signInValues(credentials));
  checkRole(record);
  // Without these two ids, the server would refuse all other requests.
  return record.userId !== '' && record.sessionId ? record : 'noServer';
}

/**
 * Repeats the request until the server accepts the user. If all attempts fail, returns `wrongPassword` if at least one
 * answer was a refusal.
 */
async function askRepeatedly(credentials: Credentials, signal: AbortSignal): Promise<Answer> {
  const end = Date.now() + totalTimeLimit;
  let refused: Answer = 'noServer';
  for (let attempt = 1; attempt <= mostAttempts && Date.now() < end; attempt++) {
    const answer = await requestRecord(credentials, end - Date.now());
    signal.throwIfAborted();
    if (typeof answer === 'object') return answer;
    if (answer === 'wrongPassword') refused = answer;
  }
  return refused;
}

async function askServer(credentials: Credentials, signal: AbortSignal): Promise<Answer> {
  const isOverSleep = watchSleep();
  const answer = await askRepeatedly(credentials, signal);
  return answer === 'noServer' && (await isOverSleep()) ? askRepeatedly(credentials, signal) : answer;
}

/** Called if the user has chosen off-line mode. */
async function askDevice(credentials: Credentials): Promise<LoginRecord> {
  const wasReset = currentSession.wasReset();
  const record = wasReset ? undefined : await loginOffLine(credentials);
  if (record) {
    checkRole(record);
    return record;
  }
  caseSyncChoice.requireAnew();
  throw inOffLineMode(
    verifier.isStored() && !wasReset
      ? refusal(credentials, 2108)
      : new NumberedError(wasReset ? 2102 : 2109, message('msgLoginOfflineFirstTime')),
  );
}

/** Called when the name and the password are correct. */
async function enter(record: LoginRecord, credentials: Credentials, attempt: Attempt): Promise<LoginOutcome> {
  verifier.store(credentials);
  if (isVersionLater(version, record.build)) return completeLogin(record, credentials, attempt);
  if (record.required !== 'Y') {
    caseSyncChoice.requireAnew();
    void onScreen.notice.raise(new NumberedError(1079, message('msgVersionWarning')));
    return completeLogin(record, credentials, attempt);
  }
  // The server requires a newer version. Store the user's data, but refuse the sign-in.
  const wasToldBefore = currentSession.select().outOfDate;
  if (wasToldBefore) caseSyncChoice.requireAnew();
  await completeLogin(record, credentials, attempt, true).catch(log);
  throw wasToldBefore
    ? new OutdatedVersion(1080, message('msgVersionRequired'))
    : new OutdatedVersion(1086, message('msgVersionRequiredStrikeOne'));
}

/**
 * Signs the user in. The user name must be in lower case. Returns undefined if the server does not answer and the user
 * does not want to work off line. Rejects if the sign-in is refused or cancelled.
 */
export async function login(credentials: Credentials, attempt: Attempt): Promise<LoginOutcome | undefined> {
  localEntries.removeItem('startnav');
  localEntries.removeItem('endnav');
  const missing = missingValue(credentials);
  if (missing) {
    caseSyncChoice.requireAnew();
    throw new NumberedError(1009, message(missing));
  }
  if (localEntries.getItem('network') === 'offline') return signInOffLine(credentials, 2110);

  // If the user has signed in on the company's own page, ask the server first, even in off-line mode.
  const isOffLineMode = setUp.get()?.appMode === 'offLine' && !credentials.isSignedOn;
  const answer = isOffLineMode ? await askDevice(credentials) : await askServer(credentials, attempt.signal);
  if (typeof answer === 'object') return enter(answer, credentials, attempt);
  caseSyncChoice.requireAnew();
  if (answer === 'wrongPassword') throw refusal(credentials, 2104);
  return (await agreesToOffLine(attempt)) ? signInOffLine(credentials, 2108) : undefined;
}
