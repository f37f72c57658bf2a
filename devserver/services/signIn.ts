/** Services for signing in, with a password or through the sign-on page. */
import { blankAddressId } from '../data/places.ts';
import type { Sample } from '../data/sample.ts';
import { fullName, type User } from '../data/users.ts';
import { drawLogo } from '../picture.ts';
import type { Context, Services } from './service.ts';

/** The app adds this suffix to the name that the user has typed. */
const userNameSuffix = /~1027$/;

function findUser(sample: Sample, typed: string): User | undefined {
  const name = typed.replace(userNameSuffix, '').toLowerCase();
  return sample.users.find((user) => user.userName === name);
}

/**
 * Creates a session id that contains the user's id. So this server recognises the session even after a restart, when
 * the app continues to use the id.
 */
function openSession(sample: Sample, user: User): string {
  return `S${user.userId}-${sample.nextId()}`;
}

/** Returns the user of a session. Unknown session ids belong to the first user, for example "0" before the sign-in. */
export function userOfSession(sample: Sample, sessionId: string): User {
  const userId = Number(/^S(\d+)-/.exec(sessionId)?.[1]);
  const user = sample.users.find((candidate) => candidate.userId === userId) ?? sample.users[0];
  if (!user) throw new Error('The sample company has no users.');
  return user;
}

function signedIn(user: User, { sample, origin }: Context) {
  return {
    roles: user.roles,
    build: user.build,
    required: user.required,
    userId: user.userId,
    sessionId: openSession(sample, user),
    firstName: user.firstName,
    lastName: user.lastName,
    fullName: fullName(user),
    salesRepIds: user.salesRepRecordId ? [user.salesRepRecordId] : [],
    caseIdentifierEnabled: 'true',
    timeZone: 'EST',
    blankWarehouseAddressId: blankAddressId(user.branchIds[0] ?? 0),
    country: user.country,
    language: user.language,
    variant: user.variant,
    localizationURL: `${origin}/resource/properties/`,
    pswdLastSet: user.pswdLastSet ?? sample.passwordsSet,
  };
}

export const signInServices: Services = {
  login(parameters, context) {
    const user = findUser(context.sample, parameters.text('username'));
    const known = context.sample.customers.has(parameters.text('customer'));
    return known && user && user.password === parameters.text('password') ? signedIn(user, context) : null;
  },

  loginSAML(parameters, context) {
    const user = findUser(context.sample, parameters.text('userName'));
    const customer = context.sample.customers.get(parameters.text('customer'));
    return customer?.SSOEnabled && user ? signedIn(user, context) : null;
  },

  checkCustomerSSO(parameters, { sample, origin }) {
    const customer = parameters.text('customer');
    // The app does not open a sign-on page on a host without a dot, such as "localhost".
    const host = origin.replace('//localhost', '//127.0.0.1');
    return {
      SSOEnabled: sample.customers.get(customer)?.SSOEnabled ?? false,
      ssoLoginURL: `${host}/signOn?customer=${encodeURIComponent(customer)}`,
      base64String: customer === 'summit' ? drawLogo('Summit Ortho').toString('base64') : null,
      hostString: origin,
    };
  },

  updateDeviceInfo: () => ({ responseCode: '0' }),
};
