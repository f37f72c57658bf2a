/**
 * The user who is signed in. The record is kept after signing out, so that the same user can sign in off line. Local
 * storage is not encrypted, so the server's session id is only kept in memory, and in the login record of the encrypted
 * database.
 */
import { isSameId } from '../../core/id.ts';
import { readRecord, writeRecord } from '../storedRecord.ts';

const key = 'currentSession';

export interface Session {
  /** The customer code as the user has entered it. */
  readonly customer: string;
  /** The server's id of the user, which all rows of the user in the database contain. Empty if nobody has signed in. */
  readonly userId: number | string;
  readonly userName: string;
  readonly sessionId: string;
  readonly timeZone: string;
  /** Language, country and variant with "_" between them. This is the key of the label bundle. */
  readonly locale: string;
  /** True if the last sign-in was refused because the app must be updated. */
  readonly outOfDate: boolean;
  readonly language: string;
}

/** Identifies a user. Users of different customers can have the same id. */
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

/** The server's session id. It is kept after signing out, so that work that began before can still be completed. */
let openSessionId = '';

export const currentSession = {
  /** Returns empty fields if nobody has signed in yet. `sessionId` is empty from a start of the app until a sign-in. */
  select: (): Session => ({ ...nobody, ...readRecord<Session>(key), sessionId: openSessionId }),
  save({ sessionId, ...stored }: Session): void {
    openSessionId = sessionId;
    writeRecord(key, stored);
  },
  reset: (): void => currentSession.save(nobody),
  /** Throws if another session has begun. Call this before continuing work that may have outlived its session. */
  require(sessionId: string): void {
    if (currentSession.select().sessionId !== sessionId) throw new Error('Somebody has signed in since.');
  },

  /** True if a user has signed in on this device, but the record was reset since. */
  wasReset: (): boolean => readRecord<Session>(key)?.userId === '',
};
