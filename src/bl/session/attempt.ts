/** One attempt to sign in. All functions of the sign-in receive this object. */
import type { User } from '../../database/session/currentSession.ts';

export interface Attempt {
  /** Aborted if the attempt is cancelled. Answers that arrive later are ignored. */
  readonly signal: AbortSignal;
  /** Asks a question with this message number. Resolves with true if the user answers "Yes". */
  readonly ask: (number: number, text: string) => Promise<boolean>;
  /** The user who was signed in before this attempt. Only this user can continue off line if the server fails. */
  readonly lastUser: User;
}
