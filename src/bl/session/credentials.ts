/** The data with which a user signs in. */
import { buildSettings } from '../../core/buildSettings.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import type { Reply } from '../../core/requests.ts';
import { device } from '../../platform/device.ts';
import { methods } from '../../synchronization/methods.ts';

export interface Credentials {
  readonly customer: string;
  readonly userName: string;
  /** Never store or log the password. The device stores only a digest. */
  readonly password: string;
  /** True if the user has signed in on the company's own sign-on page. `password` is then only a placeholder. */
  readonly isSignedOn?: boolean;
}

/**
 * Anybody can read the placeholder for the password in the app's files. So the placeholder begins with a line break,
 * which nobody can type.
 */
export const signedOnUser = (customer: string, userName: string): Credentials => ({
  customer,
  userName,
  password: `\n${buildSettings.singleSignOnPlaceholder}`,
  isSignedOn: true,
});

/** Adds the suffix by which the server recognises this app. */
export const suffixed = (userName: string) => `${userName}~1027`;

export function requestLogin(
  { customer, userName, password, isSignedOn }: Credentials,
  platform: string,
  timeLimit?: number,
): Promise<Reply> {
  if (isSignedOn) return methods.loginSAML({ customer, userName, platform }, timeLimit);
  const username = suffixed(userName);
  return methods.login({ customer, username, password, platform, independent: 'F' }, timeLimit);
}

/** Returns the values that the device compares at a later sign-in without the server. */
export function signInValues({ customer, userName, password, isSignedOn }: Credentials): string[] {
  const user = [customer, suffixed(userName)];
  return isSignedOn ? [...user, device.platform] : [...user, password, device.platform, 'F'];
}

/**
 * The message contains the customer code, because the server refuses a wrong code in the same way as a wrong password.
 */
export function refusal({ customer }: Credentials, number: number): NumberedError {
  return new NumberedError(number, `${message('msgLoginFailure')}\n\n${label('lbl_customer')}: ${customer}`);
}
