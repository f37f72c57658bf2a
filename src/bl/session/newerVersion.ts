/**
 * Decides when the app changes to a newer version that is already stored on the device.
 *
 * The first start of a new version deletes the downloaded data, and users then cannot sign in without the server. So
 * the app asks the user first, and only if the server answers. The app asks at its start, and when the server refuses a
 * sign-in because the version is too old.
 *
 * If nobody has signed in with the present version yet, the app changes without asking, because a fault in this version
 * may prevent the sign-in.
 */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { customers } from '../../database/session/customers.ts';
import { setUp } from '../../database/session/setUp.ts';
import { changeToNewestVersion, wholeVersions } from '../../platform/versions.ts';
import { methods } from '../../synchronization/methods.ts';

/** Milliseconds to wait for the server. The user cannot use the app meanwhile. */
const patience = 4000;

/** True if the server answers a request that needs no sign-in. The sign-on page of a guest network does not count. */
async function doesServerAnswer(): Promise<boolean> {
  const { data } = await methods.checkCustomerSSO(
    { customer: customers.getSelected(), sessionId: '0' },
    patience,
  );
  return data !== undefined;
}

/** The server has refused the sign-in because this version of the app is too old. */
export class OutdatedVersion extends NumberedError {}

/** Browsers offer `caches` only to pages that are loaded over HTTPS. */
export const hasNewerVersion = async (): Promise<boolean> =>
  'caches' in globalThis && (await wholeVersions()).length > 1;

/**
 * True if the app should ask the user at its start whether to change to the newer version. Never settles if the app
 * changes without asking, because the page is then loaded again.
 */
export async function isNewerVersionReady(): Promise<boolean> {
  if (!(await hasNewerVersion())) return false;
  if (currentSession.select().userId === '') await changeToNewestVersion();
  return setUp.get()?.appMode !== 'offLine' && doesServerAnswer();
}

export async function takeNewerVersion(): Promise<never> {
  if (await doesServerAnswer()) return changeToNewestVersion();
  throw new NumberedError(undefined, message('msgNewVersionLater'));
}
