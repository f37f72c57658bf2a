/** Who signs in, and what the server and the device get to know of it. */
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
  /** Never stored or logged; the device keeps digests. */
  readonly password: string;
  /** The customer's own sign-on page has said who the user is. */
  readonly isSignedOn?: boolean;
}

/** The placeholder can be read in the app's files. With a line break before it nobody can type it. */
export const signedOnUser = (customer: string, userName: string): Credentials => ({
  customer,
  userName,
  password: `\n${buildSettings.singleSignOnPlaceholder}`,
  isSignedOn: true,
});

/** The server tells the app's users by this from those of its other clients. */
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

/** By these the device knows the sign-in again. */
export function signInValues({ customer, userName, password, isSignedOn }: Credentials): string[] {
  const user = [customer, suffixed(userName)];
  return isSignedOn ? [...user, device.platform] : [...user, password, device.platform, 'F'];
}

/** Names the customer too: a mistyped code is refused in the same way as a wrong password. */
export function refusal({ customer }: Credentials, number: number): NumberedError {
  return new NumberedError(number, `${message('msgLoginFailure')}\n\n${label('lbl_customer')}: ${customer}`);
}
