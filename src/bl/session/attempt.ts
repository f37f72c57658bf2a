/** One try to sign in, as its steps hand it on. */
import type { User } from '../../database/session/currentSession.ts';

export interface Attempt {
  /** Aborted when the attempt no longer counts. */
  readonly signal: AbortSignal;
  /** Puts a question to the user, who may say no. The screen knows how. */
  readonly ask: (number: number, text: string) => Promise<boolean>;
  /** Whoever worked on this device before: his data are there. */
  readonly lastUser: User;
}
