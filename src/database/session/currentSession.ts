/**
 * Who is signed in. The record stays after signing out, so that the same user can sign in off line. It lies open on the
 * device, so it lacks the server's session: that is kept in memory, and in the login record of the encrypted database.
 */
import { isSameId } from '../../core/id.ts';
import { readRecord, writeRecord } from '../storedRecord.ts';

const key = 'currentSession';

export interface Session {
  /** The customer code as it was entered. */
  readonly customer: string;
  /** The server's id of the user, under which all rows of the customer's database stand; empty for nobody. */
  readonly userId: number | string;
  readonly userName: string;
  readonly sessionId: string;
  readonly timeZone: string;
  /** Language, country and variant joined by "_"; the key of the label bundle. */
  readonly locale: string;
  /** The last sign-in was refused because the app must be updated. */
  readonly outOfDate: boolean;
  readonly language: string;
}

/** The ids of users are those of their customer. */
export type User = Pick<Session, 'customer' | 'userId'>;

export const isSameUser = (one: User, other: User): boolean =>
  one.customer === other.customer && isSameId(one.userId, other.userId);

const nobody: Session = {
  customer: '',
  userId: '',
  userName: '',
  sessionId: '',
  timeZone: '',
  locale: '',
  outOfDate: false,
  language: '',
};

/** Until the next sign-in, so that work which the user began before signing out still ends. */
let openSessionId = '';

export const currentSession = {
  /** Empty fields when nobody has signed in yet. After a start the server's session is empty, until a sign-in. */
  select: (): Session => ({ ...nobody, ...readRecord<Session>(key), sessionId: openSessionId }),
  save({ sessionId, ...stored }: Session): void {
    openSessionId = sessionId;
    writeRecord(key, stored);
  },
  reset: (): void => currentSession.save(nobody),
  /**
   * For work that began in that session and ends late: rejects through the caller once somebody has signed in since.
   */
  require(sessionId: string): void {
    if (currentSession.select().sessionId !== sessionId) throw new Error('Somebody has signed in since.');
  },

  /** Someone had signed in, and the session was emptied since. */
  wasReset: (): boolean => readRecord<Session>(key)?.userId === '',
};
