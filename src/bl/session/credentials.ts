/** What the user enters to sign in, and what the server gets of it. */
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { device } from '../../platform/device.ts';

export interface Credentials {
  readonly customer: string;
  readonly userName: string;
  /** Never stored or logged; the device keeps digests. */
  readonly password: string;
}

/** The server tells the app's users by this from those of its other clients. */
export const suffixed = (userName: string) => `${userName}~1027`;

/** In the order of the service's parameters, by which the device knows the sign-in again. */
export function loginValues({ customer, userName, password }: Credentials) {
  return {
    customer,
    username: suffixed(userName),
    password,
    platform: device.platform,
    independent: 'F',
  };
}

/** Names the customer too: a mistyped code is refused in the same way as a wrong password. */
export function refusal({ customer }: Credentials, number: number): NumberedError {
  return new NumberedError(number, `${message('msgLoginFailure')}\n\n${label('lbl_customer')}: ${customer}`);
}
