/** What the logic tells the screens, which it does not know. Under test nobody may be listening. */
import type { Question } from '../core/dialogs.ts';
import type { NumberedError } from '../core/NumberedError.ts';
import { signal } from '../core/signal.ts';
import type { User } from '../database/session/currentSession.ts';

export const onScreen = {
  /** After a reset the app starts again. */
  restart: signal(),

  /**
   * The user is to read this of his work, which goes on. It is kept until he has; see `unreadNotices`. `owner`: for work
   * that may end when somebody else is signed in.
   */
  notice: signal<[error: NumberedError, owner?: User]>(),

  /**
   * Work that has ended wants an answer, whichever page the user is on. `answered` gets the position of the button, and
   * nothing when a sign-out takes the question away.
   */
  question: signal<[question: Question, answered: (position: number) => unknown]>(),

  /** A case has gone that a list may still show. */
  casesRemoved: signal(),

  /** Nobody touched the app for too long, and nobody is signed in any more. The number stands in the message. */
  timedOut: signal<[number: number]>(),

  /** Nobody is signed in any more, and the last page of the visit has gone. */
  signedOut: signal(),

  /** The server has no labels for the user's locale: the sign-in begins anew, with the customer. */
  askForCustomer: signal(),

  /** Another bundle of labels is active. */
  labelsChanged: signal(),

  /** Something was entered into the open case, it was saved, or another is open. */
  caseChanged: signal(),

  /** Scanned units were stored. Their user may have gone on to another page of the case by then. */
  scansStored: signal(),

  /** The download list has changed. */
  downloadsChanged: signal(),
};
