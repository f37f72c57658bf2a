/**
 * Single sign-on: the users of some companies sign in on a page of their company, without a password for the app. This
 * page also sets how long the sign-on is valid. Until then, the same user can sign in again without the page, even
 * without a network.
 */
import { buildSettings } from '../../core/buildSettings.ts';
import { STATUS_CODE } from '../../core/enums.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { customers, owedSignOutKey } from '../../database/session/customers.ts';
import { setUp } from '../../database/session/setUp.ts';
import { acceptClock, presentTime } from '../../platform/deviceClock.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { openSignOnWindow, openSignOutWindow, type SignOnWindow } from '../../platform/signOnWindow.ts';
import { methods } from '../../synchronization/methods.ts';
import { checkConnection } from '../connectivity.ts';
import { refusal } from './credentials.ts';
import { idleTimeout } from './idleTimeout.ts';
import { inOffLineMode } from './offLine.ts';

export interface SignOn {
  readonly customer: string;
  /** The address of the sign-on page. */
  readonly address: string;
  /** Empty if nobody has signed on, or if the server has refused the last user. */
  readonly userName: string;
  /** When the sign-on ends, in epoch milliseconds. */
  readonly endsAt: number;
}

/** Milliseconds to wait until the server says how users sign in. */
const checkTimeLimit = 8000;
/** Seconds for which a sign-on is valid if the sign-on page sends no usable time. */
const usualLength = 1800;
const nameClaim = '/ws/2005/05/identity/claims/name';

export const singleSignOn = {
  /** The sign-on at the selected company. Undefined if its users sign in with passwords. */
  current: undefined as SignOn | undefined,
};

export const isRunning = ({ userName, endsAt }: SignOn): boolean => userName !== '' && presentTime() < endsAt;

const firstLoginKey = (customer: string, userName: string) => `firstLogin${userName}${customer}`;

const withoutUser = (customer: string, address: string): SignOn => ({
  customer,
  address,
  userName: '',
  endsAt: 0,
});

/**
 * Signs users out of the sign-on page, which would otherwise sign in the next person as the last user. Without a
 * network, the sign-out address cannot be opened. So the app stores that the user still has to be signed out.
 */
const owedSignOut = {
  key: (customer: string) => owedSignOutKey + customer,

  /** The company whose sign-out address was opened after the last request to the server. */
  opened: '',

  address: (customer: string): string | null => localEntries.getItem(owedSignOut.key(customer)),

  /** Returns false if the sign-out address cannot be opened. Call this directly in the handler of a tap. */
  open({ customer, address }: SignOn): boolean {
    localEntries.setItem(owedSignOut.key(customer), address);
    const isOpen = checkConnection() !== 'offline' && openSignOutWindow(`${address}&logout`);
    if (isOpen) owedSignOut.opened = customer;
    return isOpen;
  },

  /**
   * The app cannot see whether the sign-out address was loaded. If the server answers the next request, there is a
   * network, so the user counts as signed out.
   */
  settle(customer: string, hasAnswered: boolean): void {
    if (owedSignOut.opened !== customer) return;
    owedSignOut.opened = '';
    if (hasAnswered) owedSignOut.forget(customer);
  },

  forget: (customer: string): void => localEntries.removeItem(owedSignOut.key(customer)),
};

/** Returns undefined if the company's users sign in with passwords, or if the device does not know the company yet. */
export async function readSignOn(customer: string): Promise<SignOn | undefined> {
  const row = await customers.selectCustomerSSO(customer);
  if (!row) {
    const address = owedSignOut.address(customer);
    return address === null ? undefined : withoutUser(customer, address);
  }
  const endsAt = Number(row.lastLogin) + Number(row.ssoTimeout) * 1000;
  return { customer, address: row.ssoURL, userName: row.userId, endsAt };
}

interface CheckReply {
  readonly SSOEnabled?: boolean;
  readonly ssoLoginURL?: string;
  readonly base64String?: string | null;
}

/**
 * Asks the server how the company's users sign in. Returns undefined if they sign in with passwords. Rejects if the
 * server does not answer. The result of `readSignOn` is then still valid.
 */
export async function loginSSO(customer: string): Promise<SignOn | undefined> {
  const { status, data } = await methods.checkCustomerSSO({ customer, sessionId: 0 }, checkTimeLimit);
  owedSignOut.settle(customer, data !== undefined);
  if (status !== STATUS_CODE.OK) throw new Error('The server does not say how users sign in.');
  const stored = await readSignOn(customer);
  const { SSOEnabled, ssoLoginURL: address = '', base64String } = data as CheckReply;
  // The user may have chosen another company in the meantime.
  if (base64String && customer === customers.getSelected()) localEntries.setItem('logo', base64String);
  if (!SSOEnabled) {
    await customers.deleteCustomerSSO(customer);
    owedSignOut.forget(customer);
    return undefined;
  }
  if (stored?.userName) return { ...stored, address };
  await customers.saveCustomerSSO(customer, address, usualLength);
  return withoutUser(customer, address);
}

const needsNetwork = () => new NumberedError(2102, message('msgLoginOfflineFirstTime'));

function requireNetwork(): void {
  if (checkConnection() === 'offline') throw needsNetwork();
}

const isBlocked = () =>
  new NumberedError(undefined, 'The sign-on page could not be opened. Allow pop-ups for this app.');

/**
 * Opens the sign-on page, and deletes the result of an earlier sign-on at this company. Call this directly in the
 * handler of a tap, because the browser blocks the window at any other time.
 */
export function handleSSOSignIn({ customer, address }: SignOn): SignOnWindow {
  requireNetwork();
  const opened = openSignOnWindow(address, buildSettings.identityProviderOrigin);
  if (!opened) throw isBlocked();
  customers.saveCustomerSSO(customer, address, usualLength).catch(log);
  return opened;
}

interface SignOnResult {
  readonly Attributes: Readonly<Record<string, readonly unknown[] | undefined>> | null;
  /** The end and the start of the sign-on, in seconds. Only their difference is used. */
  readonly Expire?: unknown;
  readonly AuthnInstant?: unknown;
}

function readLength({ Expire, AuthnInstant }: SignOnResult): number {
  const length = Number(Expire) - Number(AuthnInstant);
  return length > 0 && Number.isFinite(length) ? length : usualLength;
}

/**
 * Accepts a clock that was turned back, after the user has signed on again. First deletes the users of all earlier
 * sign-ons, because an expired sign-on could become valid again.
 */
async function acceptClockOfUser(): Promise<void> {
  if (presentTime() !== Number.POSITIVE_INFINITY) return;
  await customers.deleteAllUsersSSO();
  acceptClock();
}

/**
 * Stores the result of the sign-on page. Rejects if the result contains no user, or in off-line mode if the user has
 * never signed on with this device.
 */
export async function takeSignOn({ customer, address }: SignOn, result: unknown): Promise<SignOn> {
  const { Attributes } = result as SignOnResult;
  const claims = Object.entries(Attributes ?? {}).find(([type]) => type.endsWith(nameClaim))?.[1];
  const userName = String(claims?.[0] ?? '').split('@')[0] ?? '';
  if (userName === '') throw refusal({ customer, userName, password: '' }, 2104);
  const key = firstLoginKey(customer, userName);
  if (setUp.get()?.appMode === 'offLine' && localEntries.getItem(key) !== 'Y') {
    throw inOffLineMode(needsNetwork());
  }
  const length = readLength(result as SignOnResult);
  await acceptClockOfUser().catch(log);
  await customers.updateSSOTimeOut(customer, userName, length).catch(log);
  idleTimeout.timeout = length * 1000;
  localEntries.setItem(key, 'Y');
  return { customer, address, userName, endsAt: Date.now() + length * 1000 };
}

/** The numbers of the messages for users whom the server has refused. */
const refusals = new Set([1080, 1086, 2079, 2104]);

/** Ends the sign-on if the server has refused the user, because each tap on Sign In would be refused again. */
export async function endIfRefused(error: unknown): Promise<void> {
  const { current } = singleSignOn;
  if (!current || !(error instanceof NumberedError) || !refusals.has(error.number ?? 0)) return;
  singleSignOn.current = withoutUser(current.customer, current.address);
  await customers.deleteByCustomerUserSSO(current.customer, current.userName);
}

/**
 * Call this directly in the handler of a tap. Open the sign-in page only after this function has resolved, because that
 * page would otherwise find the old sign-on.
 */
export async function logOutSSO(): Promise<void> {
  const { current } = singleSignOn;
  if (!current) return;
  owedSignOut.open(current);
  singleSignOn.current = withoutUser(current.customer, current.address);
  await customers.deleteCustomerSSO(current.customer).catch(log);
}

/** True if the last user still has to be signed out of the sign-on page. */
export const isSignOutOwed = ({ customer }: SignOn): boolean =>
  owedSignOut.opened !== customer && owedSignOut.address(customer) !== null;

/**
 * Signs the last user out of the sign-on page. Call this directly in the handler of a tap. The next user needs another
 * tap to open the sign-on page, because the browser opens only one window for each tap.
 */
export async function makeUpSignOut(current: SignOn): Promise<void> {
  requireNetwork();
  if (!owedSignOut.open(current)) throw isBlocked();
  await loginSSO(current.customer).catch(() => {
    throw needsNetwork();
  });
}
