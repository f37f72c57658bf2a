/**
 * The logic notifies the pages through these events, because it cannot import the pages. In tests, there may be no
 * listeners.
 */
import type { Question } from '../core/dialogs.ts';
import type { NumberedError } from '../core/NumberedError.ts';
import { signal } from '../core/signal.ts';
import type { User } from '../database/session/currentSession.ts';

export const onScreen = {
  /** Raised to start the app again, for example after a reset. */
  restart: signal(),

  /**
   * Raised to show a notice about the user's work. The notice is stored until the user has read it; see
   * `unreadNotices`. Set `owner` to the user who started the work if another user may be signed in when the work ends.
   */
  notice: signal<[error: NumberedError, owner?: User]>(),

  /**
   * Raised to ask the user a question on any page. `answered` is called with the position of the tapped button. If the
   * user is signed out before answering, `answered` is not called.
   */
  question: signal<[question: Question, answered: (position: number) => unknown]>(),

  /** Raised when the case list must be read again: a case was deleted, or saving it took longer than expected. */
  casesRemoved: signal(),

  /** Raised when the user is signed out after a long time without a touch. The value is the number of the message. */
  timedOut: signal<[number: number]>(),

  /** Raised when the sign-in page is shown and all other pages are closed, so that they forget the user's data. */
  signedOut: signal(),

  /** Raised when the server has no labels for the user's locale. The user then has to choose the customer again. */
  askForCustomer: signal(),

  /** Raised when the labels have changed, for example to another language. */
  labelsChanged: signal(),

  /** Raised when the open case was changed or saved, or when another case was opened. */
  caseChanged: signal(),

  /** Raised when scanned units were stored, because the user may already look at another page that shows the units. */
  scansStored: signal(),

  /** Raised when the list of downloads on the settings page has changed. */
  downloadsChanged: signal(),
};
