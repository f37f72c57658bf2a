/**
 * Signing in without the server. Two things on the device must agree with what is entered: the verifier, which
 * the last accepted sign-in left, and the login record in the customer's own database.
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

/** The login record that exactly these values left. Opens the customer's database. */
export async function loginOffLine(credentials: Credentials): Promise<LoginRecord | undefined> {
  void createCustomer(credentials.customer);
  const parameters = signInValues(credentials).join(',');
  const record = await login.validateOffLineMode(parameters).catch(() => undefined);
  return record && { ...record, parameters };
}

/** For whoever has chosen off-line mode, perhaps weeks ago, and needs the server now. */
export const inOffLineMode = (refused: NumberedError): NumberedError =>
  withText(refused, message('msgLoginInOffLineMode', label('lbl_preferences'), label('lbl_app_mode')));

let offer: Promise<boolean> | undefined;

/** Whatever the server has failed to do. While the user thinks about it, he is not asked again. */
export function offerOffLine(ask: Attempt['ask']): Promise<boolean> {
  const text = checkConnection() === 'offline' ? 'msgErrorDeviceOfflineInLogin' : 'msgServerFailsInLogin';
  offer ??= ask(2034, message(text)).finally(() => {
    offer = undefined;
  });
  return offer;
}

/** Whether the user wants to sign in without the server, which cannot be reached. Rejects on a device that nobody knows. */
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
 * Runs what needs the server once it has let the user in. Where that fails, he may go on with what is on the device;
 * rejects for whoever would rather not, or has nothing there.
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

/** Rejects with the number for whoever is not the user of the last sign-in. */
export async function signInOffLine(credentials: Credentials, number: number): Promise<'offLine'> {
  if (currentSession.wasReset()) throw new NumberedError(2102, message('msgLoginOfflineFirstTime'));
  const record = verifier.matches(credentials) ? await loginOffLine(credentials) : undefined;
  if (!record) throw withText(refusal(credentials, number), message('msgLoginWithoutServer'));

  account.set(record);
  const session = currentSession.select();
  // The last session may be another customer's, whose user of the same name has the same password.
  if (isSameUser(session, record)) {
    currentSession.save({ ...session, sessionId: record.sessionId });
  } else {
    openSession(record, credentials.userName);
  }
  return 'offLine';
}
