/** What the user enters to sign in, and what the server gets of it. */
import { device } from '../../platform/device.ts';

export interface Credentials {
  readonly customer: string;
  readonly userName: string;
  /** Never stored or logged; the device keeps digests. */
  readonly password: string;
}

/** The server tells the app's users by this from those of its other clients. */
export const suffixed = (userName: string) => `${userName}~1027`;

/** In the order of the service's parameters. */
export function loginValues({ customer, userName, password }: Credentials) {
  return [customer, suffixed(userName), password, device.platform, 'F'] as const;
}
