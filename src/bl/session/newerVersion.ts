/**
 * When the app changes to a newer version. The first start of a version makes all local data anew, and then nobody gets
 * in without a sign-in on line: so whoever could sign in now decides when, and only where the server answers. A version
 * with which nobody has signed in gives way at once, since its sign-in may be what fails.
 */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { customers } from '../../database/session/customers.ts';
import { setUp } from '../../database/session/setUp.ts';
import { changeToNewestVersion, wholeVersions } from '../../platform/versions.ts';
import { methods } from '../../synchronization/methods.ts';

/** The user waits for it behind the splash. */
const patience = 4000;

/** Asks what anybody may ask. The page of a guest network that comes in the place of an answer has no data. */
async function doesServerAnswer(): Promise<boolean> {
  const { data } = await methods.checkCustomerSSO(
    { customer: customers.getSelected(), sessionId: '0' },
    patience,
  );
  return data !== undefined;
}

/** Whether the user is to be asked. Does not settle where the app changes over. */
export async function isNewerVersionReady(): Promise<boolean> {
  // A page that is not served safely, as in development, has no store for files.
  if (!('caches' in globalThis) || (await wholeVersions()).length < 2) return false;
  if (currentSession.select().userId === '') await changeToNewestVersion();
  return setUp.get()?.appMode !== 'offLine' && doesServerAnswer();
}

/** The user has agreed, perhaps long after he was asked, and where there is no network any more. */
export async function takeNewerVersion(): Promise<never> {
  if (await doesServerAnswer()) return changeToNewestVersion();
  throw new NumberedError(undefined, message('msgNewVersionLater'));
}
