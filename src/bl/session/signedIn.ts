/** What the app remembers of a sign-in until the user leaves. None of it is ever stored. */
import { giveUpBrokenOff } from '../../platform/sleep.ts';
import type { Credentials } from './credentials.ts';

export const signedIn = {
  /** The server asks for them again when the user wants another language. */
  credentials: undefined as Credentials | undefined,
  /** The device let the user in, without the server. */
  isOffLine: false,

  forget(): void {
    giveUpBrokenOff();
    signedIn.credentials = undefined;
    signedIn.isOffLine = false;
  },
};
