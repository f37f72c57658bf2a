/**
 * Customers whose users sign in on a page of the customer's own. A sign-on lasts as long as that page says; until then
 * the same user gets in without it, also without a network.
 */
import { buildSettings } from '../../core/buildSettings.ts';
import { STATUS_CODE } from '../../core/enums.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { customers } from '../../database/session/customers.ts';
import { setUp } from '../../database/session/setUp.ts';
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

export const isRunning = ({ userName, endsAt }: SignOn): boolean => userName !== '' && Date.now() < endsAt;

const firstLoginKey = (customer: string, userName: string) => `firstLogin${userName}${customer}`;

const withoutUser = (customer: string, address: string): SignOn => ({
  customer,
  address,
  userName: '',
  endsAt: 0,
});

/** What the device knows of the customer. */
export async function readSignOn(customer: string): Promise<SignOn | undefined> {
  const row = await customers.selectCustomerSSO(customer);
  if (!row) return undefined;
  const endsAt = Number(row.lastLogin) + Number(row.ssoTimeout) * 1000;
  return { customer, address: row.ssoURL, userName: row.userId, endsAt };
}

interface CheckReply {
  readonly SSOEnabled?: boolean;
  readonly ssoLoginURL?: string;
  readonly base64String?: string | null;
}

/** Asks the server how the customer's users sign in. Without an answer holds what the device knows. */
export async function loginSSO(customer: string): Promise<SignOn | undefined> {
  const { status, data } = await methods.checkCustomerSSO({ customer, sessionId: 0 }, checkTimeLimit);
  const stored = await readSignOn(customer);
  if (status !== STATUS_CODE.OK) return stored;
  const { SSOEnabled, ssoLoginURL: address = '', base64String } = data as CheckReply;
  // The answer may come after the user has chosen another customer.
  if (base64String && customer === customers.getSelected()) localEntries.setItem('logo', base64String);
  if (!SSOEnabled) {
    await customers.deleteCustomerSSO(customer);
    return undefined;
  }
  if (stored?.userName) return { ...stored, address };
  await customers.saveCustomerSSO(customer, address, usualLength);
  return withoutUser(customer, address);
}

/** In the tap itself, since a browser blocks windows that open by themselves. A sign-on from before ends here. */
export function handleSSOSignIn({ customer, address }: SignOn): SignOnWindow {
  if (checkConnection() === 'offline') throw new NumberedError(2102, message('msgLoginOfflineFirstTime'));
  const opened = openSignOnWindow(address, buildSettings.identityProviderOrigin);
  if (!opened) {
    throw new NumberedError(undefined, 'The sign-on page could not be opened. Allow pop-ups for this app.');
  }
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

/** What the sign-on page has said. Rejects for a user whom the app cannot let in by that. */
export async function takeSignOn({ customer, address }: SignOn, result: unknown): Promise<SignOn> {
  const { Attributes } = result as SignOnResult;
  const claims = Object.entries(Attributes ?? {}).find(([type]) => type.endsWith(nameClaim))?.[1];
  const userName = String(claims?.[0] ?? '').split('@')[0] ?? '';
  if (userName === '') throw refusal({ customer, userName, password: '' }, 2104);
  const key = firstLoginKey(customer, userName);
  if (setUp.get()?.appMode === 'offLine' && localEntries.getItem(key) !== 'Y') {
    throw inOffLineMode(new NumberedError(2102, message('msgLoginOfflineFirstTime')));
  }
  const length = readLength(result as SignOnResult);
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
  if (checkConnection() !== 'offline') openSignOutWindow(`${current.address}&logout`);
  singleSignOn.current = withoutUser(current.customer, current.address);
  await customers.deleteCustomerSSO(current.customer).catch(log);
}
