/**
 * Signs users in without the server. The entered name and password must match two entries on the device: the verifier,
 * which is a digest from the last accepted sign-in, and the login record in the company's database.
 */
import { withText } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { createCustomer } from '../../database/customerDatabase.ts';
import { currentSession, isSameUser, type User } from '../../database/session/currentSession.ts';
import { digest, type LoginRecord, login } from '../../database/session/login.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { checkConnection } from '../connectivity.ts';
import { caseSyncChoice } from '../sync/caseSyncChoice.ts';
import { account } from './account.ts';
import type { Attempt } from './attempt.ts';
import { type Credentials, refusal, signInValues, suffixed } from './credentials.ts';
import { openSession } from './session.ts';

const verifierKey = 'checkLoginInfo';

const digestOf = ({ userName, password }: Credentials) => digest(suffixed(userName) + password);

export const verifier = {
  isStored: (): boolean => localEntries.getItem(verifierKey) !== null,
  store: (credentials: Credentials): void => localEntries.setItem(verifierKey, digestOf(credentials)),
  matches: (credentials: Credentials): boolean => localEntries.getItem(verifierKey) === digestOf(credentials),
};

/** Opens the company's database, and returns the login record of an earlier sign-in with the same values. */
export async function loginOffLine(credentials: Credentials): Promise<LoginRecord | undefined> {
  void createCustomer(credentials.customer);
  const parameters = signInValues(credentials).join(',');
  const record = await login.validateOffLineMode(parameters).catch(() => undefined);
  return record && { ...record, parameters };
}

/** Explains off-line mode in the message, because the user may have chosen this mode weeks ago. */
export const inOffLineMode = (refused: NumberedError): NumberedError =>
  withText(refused, message('msgLoginInOffLineMode', label('lbl_preferences'), label('lbl_app_mode')));

let offer: Promise<boolean> | undefined;

/**
 * Asks whether the user wants to work off line, because the server cannot be reached. If this question is already open,
 * waits for its answer.
 */
export function offerOffLine(ask: Attempt['ask']): Promise<boolean> {
  const text = checkConnection() === 'offline' ? 'msgErrorDeviceOfflineInLogin' : 'msgServerFailsInLogin';
  offer ??= ask(2034, message(text)).finally(() => {
    offer = undefined;
  });
  return offer;
}

/** Asks whether the user wants to sign in off line. Rejects if nobody has signed in on this device yet. */
export async function agreesToOffLine({ ask }: Attempt): Promise<boolean> {
  const hasSignedInBefore = localEntries.getItem('os') !== null && !caseSyncChoice.isRequired;
  if (!verifier.isStored() && !hasSignedInBefore) {
    localEntries.removeItem('os');
    const text = checkConnection() === 'offline' ? 'msgLoginOfflineFirstTime' : 'msgServerFailsInFirstLogin';
    throw new NumberedError(2109, message(text));
  }
  return offerOffLine(ask);
}

/**
 * Runs a step of the sign-in that needs the server. If the step fails, asks whether the user wants to continue off
 * line, and then returns `offLine`. Rejects if the user declines, or if somebody else was signed in before, because the
 * device may not have the user's data.
 */
export async function orOffLine<T>(
  work: () => Promise<T>,
  user: User,
  { signal, ask, lastUser }: Attempt,
): Promise<T | 'offLine'> {
  try {
    return await work();
  } catch (failure) {
    if (signal.aborted || !isSameUser(user, lastUser) || !(await offerOffLine(ask))) throw failure;
    log(failure);
    return 'offLine';
  }
}

/** Rejects with the message `number` if somebody else was the last user who signed in. */
export async function signInOffLine(credentials: Credentials, number: number): Promise<'offLine'> {
  if (currentSession.wasReset()) throw new NumberedError(2102, message('msgLoginOfflineFirstTime'));
  const record = verifier.matches(credentials) ? await loginOffLine(credentials) : undefined;
  if (!record) throw withText(refusal(credentials, number), message('msgLoginWithoutServer'));

  account.set(record);
  const session = currentSession.select();
  // Another company can have a user with the same name and password, who must not continue the last session.
  if (isSameUser(session, record)) {
    currentSession.save({ ...session, sessionId: record.sessionId });
  } else {
    openSession(record, credentials.userName);
  }
  return 'offLine';
}
