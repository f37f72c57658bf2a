/**
 * A commit sends the units that were counted in one place, even if the user signs out. Until its end, the user can
 * count more units in the place, but cannot delete units or commit the place again.
 *
 * The phone may end the app during a commit. So before the upload, the app stores a notice that the server has not
 * confirmed the count. The user reads this notice after the next sign-in, unless the server has confirmed all units.
 */
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { type UnreadNotice, unreadNotices } from '../../database/case/unreadNotices.ts';
import { currentSession, type Session, type User } from '../../database/session/currentSession.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { notCommitted } from '../../synchronization/counts/countUpload.ts';
import { EndedSession } from '../../synchronization/endedSession.ts';

export interface CountedPlace {
  readonly kind: 'warehouse' | 'hospital';
  readonly id: number;
  readonly name: string;
}

/** The key in the table of unread notices, for example "warehouse 12". */
const placeKey = ({ kind, id }: CountedPlace) => `${kind} ${id}`;

const running = new Set<string>();

const keyOf = ({ customer, userId }: User, place: string) =>
  JSON.stringify([customer, String(userId), place]);

export const isCommitting = (place: CountedPlace): boolean =>
  running.has(keyOf(currentSession.select(), placeKey(place)));

/** True if the notice is about a count that is still being sent. */
export const isTooEarly = (user: User, { place }: UnreadNotice): boolean => running.has(keyOf(user, place));

export const unconfirmedCount = (place: CountedPlace): UnreadNotice => ({
  caseId: 0,
  place: placeKey(place),
  number: null,
  text: `${message('msgCountUnconfirmed', place.name)} ${message('msgCommitSendsCount', label('commit'))}`,
  isOfUnsent: 1,
});

/**
 * Returns the message for the user. Returns undefined if the user has cancelled the commit, or if another commit of the
 * place is running. Never rejects.
 */
export async function commit(
  place: CountedPlace,
  send: (session: Session) => Promise<NumberedError | undefined>,
): Promise<NumberedError | undefined> {
  const session = currentSession.select();
  const key = keyOf(session, placeKey(place));
  if (running.has(key)) return undefined;
  running.add(key);
  const { steps } = unreadNotices;
  const notice = unconfirmedCount(place);
  try {
    await unreadNotices.change(session, (userId) => steps.add(userId, [notice]));
    const outcome = await whileAwake(() => send(session));
    await unreadNotices
      .change(session, (userId) => (outcome ? steps.removeUntrue(userId) : steps.remove(userId, [notice])))
      .catch(log);
    return outcome;
  } catch (error) {
    log(`The count of ${place.kind} ${place.id} was not committed:`, error);
    // If the server has ended the session, every commit fails until the user signs in again.
    const hasToSignIn =
      error instanceof EndedSession && currentSession.select().sessionId === session.sessionId;
    return hasToSignIn ? error : notCommitted(2038);
  } finally {
    running.delete(key);
  }
}
