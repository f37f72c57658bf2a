/** Data about the present sign-in, which are never stored. They are deleted when the sign-in page opens again. */
import { giveUpBrokenOff } from '../../platform/sleep.ts';
import type { Credentials } from './credentials.ts';

export const signedIn = {
  /** The server requires the password again when the user updates the labels. */
  credentials: undefined as Credentials | undefined,
  /** True if the user works off line, because the server could not be reached. */
  isOffLine: false,

  forget(): void {
    giveUpBrokenOff();
    signedIn.credentials = undefined;
    signedIn.isOffLine = false;
  },
};
