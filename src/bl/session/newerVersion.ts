/**
 * When the app changes to a newer version: at a start at which the server answers, since the first start of a version
 * empties the local data and asks for a sign-in on line. Without the server the old version goes on.
 */
import { customers } from '../../database/session/customers.ts';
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

/** Settles only when this version goes on. */
export async function takeNewerVersion(): Promise<void> {
  // A page that is not served safely, as in development, has no store for files.
  if (!('caches' in globalThis) || (await wholeVersions()).length < 2) return;
  if (await doesServerAnswer()) await changeToNewestVersion();
}
