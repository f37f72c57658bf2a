/**
 * Signing in without the server. Two things on the device must agree with what is entered: the verifier, which
 * the last accepted sign-in left, and the login record in the customer's own database.
 */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { createCustomer } from '../../database/customerDatabase.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { digest, type LoginRecord, login } from '../../database/session/login.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { account } from './account.ts';
import { type Credentials, loginValues, suffixed } from './credentials.ts';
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
  const parameters = loginValues(credentials).join(',');
  const record = await login.validateOffLineMode(parameters).catch(() => undefined);
  return record && { ...record, parameters };
}

/** Rejects with the number for whoever is not the user of the last sign-in. */
export async function signInOffLine(credentials: Credentials, refusal: number): Promise<void> {
  if (currentSession.wasReset()) throw new NumberedError(2102, message('msgLoginOfflineFirstTime'));
  const record = verifier.matches(credentials) ? await loginOffLine(credentials) : undefined;
  if (!record) throw new NumberedError(refusal, message('msgLoginFailure'));

  account.set(record);
  const session = currentSession.select();
  // The last session may be another customer's, whose user of the same name has the same password.
  if (session.customer !== record.customer || String(session.userId) !== String(record.userId)) {
    openSession(record, credentials.userName);
  }
}
