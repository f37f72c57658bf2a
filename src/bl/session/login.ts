/** The sign-in itself: from what the user entered to an open session, or to the message that says why not. */
import { errorAlert } from '../../core/dialogs.ts';
import { STATUS_CODE } from '../../core/enums.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { version } from '../../core/version.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { LoginRecord } from '../../database/session/login.ts';
import { setUp } from '../../database/session/setUp.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { methods } from '../../synchronization/methods.ts';
import { isOnline } from '../connectivity.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import { completeLogin, type LoginOutcome } from './completeLogin.ts';
import { type Credentials, loginValues } from './credentials.ts';
import { admittedRole, readLoginReply } from './loginRecord.ts';
import { loginOffLine, signInOffLine, verifier } from './offLine.ts';
import { isVersionLater } from './version.ts';

const mostAttempts = 6;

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

/** Nothing when the attempt has failed. A fault of the server's names no role, and ends the sign-in at once. */
async function askServer(credentials: Credentials): Promise<LoginRecord | undefined> {
  const values = loginValues(credentials);
  const { status, data } = await methods.login(values);
  if (typeof data !== 'object' || data === null) return undefined;
  const record = readLoginReply(data, values);
  checkRole(record);
  // Without these two the app could ask the server for nothing.
  return status === STATUS_CODE.OK && record.userId !== '' && record.sessionId ? record : undefined;
}

async function findRecord(credentials: Credentials): Promise<LoginRecord | undefined> {
  if (setUp.get()?.appMode === 'offLine') {
    const record = currentSession.wasReset() ? undefined : await loginOffLine(credentials);
    if (record) checkRole(record);
    return record;
  }
  for (let attempt = 1; attempt <= mostAttempts; attempt++) {
    const record = await askServer(credentials);
    if (record) return record;
  }
  return undefined;
}

/** The server has not accepted the user, or could not be reached. */
async function signInWithoutServer(credentials: Credentials): Promise<LoginOutcome> {
  caseSyncChoice.requireAnew();
  if (isOnline()) throw new NumberedError(2104, message('msgLoginFailure'));
  if (!currentSession.wasReset() && !verifier.isStored()) {
    throw new NumberedError(2109, message('msgLoginOfflineFirstTime'));
  }
  await signInOffLine(credentials, 2108);
  return 'signedIn';
}

/** `userName` in lower case. Rejects with the message for the user. */
export async function login(credentials: Credentials): Promise<LoginOutcome> {
  localEntries.removeItem('startnav');
  localEntries.removeItem('endnav');
  const missing = missingValue(credentials);
  if (missing) {
    caseSyncChoice.requireAnew();
    throw new NumberedError(1009, message(missing));
  }
  if (localEntries.getItem('network') === 'offline') {
    await signInOffLine(credentials, 2110);
    return 'signedIn';
  }
  const record = await findRecord(credentials);
  if (!record) return signInWithoutServer(credentials);

  verifier.store(credentials);
  if (isVersionLater(version, record.build)) return completeLogin(record, credentials, false);
  if (record.required !== 'Y') {
    caseSyncChoice.requireAnew();
    void errorAlert(1079, message('msgVersionWarning'));
    return completeLogin(record, credentials, false);
  }
  // The server knows the user, so the device may too, but nobody gets in with this version.
  const wasToldBefore = currentSession.select().outOfDate;
  if (wasToldBefore) caseSyncChoice.requireAnew();
  await completeLogin(record, credentials, true).catch(log);
  throw wasToldBefore
    ? new NumberedError(1080, message('msgVersionRequired'))
    : new NumberedError(1086, message('msgVersionRequiredStrikeOne'));
}
