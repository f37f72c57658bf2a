/**
 * When the app changes to a newer version. The first start of a version makes all local data anew, and then nobody gets
 * in without a sign-in on line: so whoever could sign in now decides when, and only where the server answers. He is asked
 * at the start of the app, and when the server lets nobody in with the version that he has. A version with which nobody has
 * signed in gives way at once, since its sign-in may be what fails.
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

/** Sign-ins with this version are refused. */
export class OutdatedVersion extends NumberedError {}

/** A page that is not served safely, as in development, has no store for files. */
export const hasNewerVersion = async (): Promise<boolean> =>
  'caches' in globalThis && (await wholeVersions()).length > 1;

/** Whether the user is to be asked at the start. Does not settle where the app changes over. */
export async function isNewerVersionReady(): Promise<boolean> {
  if (!(await hasNewerVersion())) return false;
  if (currentSession.select().userId === '') await changeToNewestVersion();
  return setUp.get()?.appMode !== 'offLine' && doesServerAnswer();
}

/** The user has agreed, perhaps long after he was asked, and where there is no network any more. */
export async function takeNewerVersion(): Promise<never> {
  if (await doesServerAnswer()) return changeToNewestVersion();
  throw new NumberedError(undefined, message('msgNewVersionLater'));
}
