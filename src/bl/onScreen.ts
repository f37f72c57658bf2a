/**
 * Events that the logic raises to notify the pages, because it cannot import the pages. Tests may have no listeners.
 */
import type { Question } from '../core/dialogs.ts';
import type { NumberedError } from '../core/NumberedError.ts';
import { signal } from '../core/signal.ts';
import type { User } from '../database/session/currentSession.ts';

export const onScreen = {
  /** Starts the app again, for example after a reset. */
  restart: signal(),

  /**
   * Shows a notice about the user's work. The notice is stored until the user has read it. Set `owner` to the user who
   * started the work if another user may be signed in when the work ends.
   */
  notice: signal<[error: NumberedError, owner?: User]>(),

  /**
   * Asks a question on any page. `answered` receives the position of the tapped button. If the user is signed out
   * before answering, `answered` is not called.
   */
  question: signal<[question: Question, answered: (position: number) => unknown]>(),

  /** Raised if cases or their marks have changed while the case list may be open. The case list is then read again. */
  caseListOutdated: signal(),

  /** Raised when the user is signed out after a long time without a touch. The value is the number of the message. */
  timedOut: signal<[number: number]>(),

  /** Raised when the sign-in page replaces all other pages, which then forget the user's data. */
  signedOut: signal(),

  /** Raised when the server has no labels for the user's locale. The user then has to choose the customer again. */
  askForCustomer: signal(),

  labelsChanged: signal(),

  /** Raised when the open case was changed or saved, or when another case was opened. */
  caseChanged: signal(),

  /** Raised when scanned units were stored. The user may already look at another page that shows the units. */
  scansStored: signal(),

  downloadsChanged: signal(),
};
