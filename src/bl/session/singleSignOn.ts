/**
 * Customers whose users sign in on a page of the customer's own. A sign-on lasts as long as that page says; until then
 * the same user gets in without it, also without a network.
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
  /** Of the sign-on page. */
  readonly address: string;
  /** Who signed on last; empty when nobody has, or when the server refused him. */
  readonly userName: string;
  /** In epoch milliseconds. */
  readonly endsAt: number;
}

/** Milliseconds. The user can go on meanwhile. */
const checkTimeLimit = 8000;
/** Seconds that a sign-on lasts whose page names no usable time. */
const usualLength = 1800;
const nameClaim = '/ws/2005/05/identity/claims/name';

export const singleSignOn = {
  /** Of the selected customer; nothing where users have passwords. */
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
 * The sign-on page remembers its user until it is opened to sign him out. Without a network it cannot be, and the next
 * tap on Sign In would let in whoever comes: so the page's address is kept until a server has answered behind it.
 */
const owedSignOut = {
  key: (customer: string) => owedSignOutKey + customer,

  /** The customer whose page was opened since the server last answered, or did not. */
  opened: '',

  address: (customer: string): string | null => localEntries.getItem(owedSignOut.key(customer)),

  /** Only in the tap itself. */
  open({ customer, address }: SignOn): boolean {
    localEntries.setItem(owedSignOut.key(customer), address);
    const isOpen = checkConnection() !== 'offline' && openSignOutWindow(`${address}&logout`);
    if (isOpen) owedSignOut.opened = customer;
    return isOpen;
  },

  /** What becomes of the page nobody can see. Where the server answers there is a network for both. */
  settle(customer: string, hasAnswered: boolean): void {
    if (owedSignOut.opened !== customer) return;
    owedSignOut.opened = '';
    if (hasAnswered) owedSignOut.forget(customer);
  },

  forget: (customer: string): void => localEntries.removeItem(owedSignOut.key(customer)),
};

/** What the device knows of the customer. */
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
 * Asks the server how the customer's users sign in: nothing where they have passwords. Rejects without an answer; then
 * holds what the device knows.
 */
export async function loginSSO(customer: string): Promise<SignOn | undefined> {
  const { status, data } = await methods.checkCustomerSSO({ customer, sessionId: 0 }, checkTimeLimit);
  owedSignOut.settle(customer, data !== undefined);
  if (status !== STATUS_CODE.OK) throw new Error('The server does not say how users sign in.');
  const stored = await readSignOn(customer);
  const { SSOEnabled, ssoLoginURL: address = '', base64String } = data as CheckReply;
  // The answer may come after the user has chosen another customer.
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

/** In the tap itself, since a browser blocks windows that open by themselves. A sign-on from before ends here. */
export function handleSSOSignIn({ customer, address }: SignOn): SignOnWindow {
  requireNetwork();
  const opened = openSignOnWindow(address, buildSettings.identityProviderOrigin);
  if (!opened) throw isBlocked();
  customers.saveCustomerSSO(customer, address, usualLength).catch(log);
  return opened;
}

interface SignOnResult {
  readonly Attributes: Readonly<Record<string, readonly unknown[] | undefined>> | null;
  /** Both in seconds. */
  readonly Expire?: unknown;
  readonly AuthnInstant?: unknown;
}

function readLength({ Expire, AuthnInstant }: SignOnResult): number {
  const length = Number(Expire) - Number(AuthnInstant);
  return length > 0 && Number.isFinite(length) ? length : usualLength;
}

/**
 * Accepts a clock that was turned back, because the sign-on page has confirmed who the user is. By this clock, sign-ons
 * at other customers could last again, so they are deleted first.
 */
async function acceptClockOfUser({ customer, address }: SignOn): Promise<void> {
  if (presentTime() !== Number.POSITIVE_INFINITY) return;
  await customers.deleteAllCustomerSSO();
  await customers.saveCustomerSSO(customer, address, usualLength);
  acceptClock();
}

/** What the sign-on page has said. Rejects for a user whom the app cannot let in by that. */
export async function takeSignOn(current: SignOn, result: unknown): Promise<SignOn> {
  const { customer, address } = current;
  const { Attributes } = result as SignOnResult;
  const claims = Object.entries(Attributes ?? {}).find(([type]) => type.endsWith(nameClaim))?.[1];
  const userName = String(claims?.[0] ?? '').split('@')[0] ?? '';
  if (userName === '') throw refusal({ customer, userName, password: '' }, 2104);
  const key = firstLoginKey(customer, userName);
  if (setUp.get()?.appMode === 'offLine' && localEntries.getItem(key) !== 'Y') {
    throw inOffLineMode(needsNetwork());
  }
  const length = readLength(result as SignOnResult);
  await acceptClockOfUser(current).catch(log);
  await customers.updateSSOTimeOut(customer, userName, length).catch(log);
  idleTimeout.timeout = length * 1000;
  localEntries.setItem(key, 'Y');
  return { customer, address, userName, endsAt: Date.now() + length * 1000 };
}

/** By these numbers the user reads that the server does not let him in. A silent server refuses nobody. */
const refusals = new Set([1080, 1086, 2079, 2104]);

/** The user has to sign on again, or the app would be refused again and again. */
export async function endIfRefused(error: unknown): Promise<void> {
  const { current } = singleSignOn;
  if (!current || !(error instanceof NumberedError) || !refusals.has(error.number ?? 0)) return;
  singleSignOn.current = withoutUser(current.customer, current.address);
  await customers.deleteByCustomerUserSSO(current.customer, current.userName);
}

/** Also in the tap itself. What the app does next must find no sign-on any more. */
export async function logOutSSO(): Promise<void> {
  const { current } = singleSignOn;
  if (!current) return;
  owedSignOut.open(current);
  singleSignOn.current = withoutUser(current.customer, current.address);
  await customers.deleteCustomerSSO(current.customer).catch(log);
}

/** Whoever tapped Sign In would get in as the user who signed out last. */
export const isSignOutOwed = ({ customer }: SignOn): boolean =>
  owedSignOut.opened !== customer && owedSignOut.address(customer) !== null;

/** Also in the tap itself. A tap opens one window, so the sign-on page has to wait for the next. */
export async function makeUpSignOut(current: SignOn): Promise<void> {
  requireNetwork();
  if (!owedSignOut.open(current)) throw isBlocked();
  await loginSSO(current.customer).catch(() => {
    throw needsNetwork();
  });
}
