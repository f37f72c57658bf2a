/**
 * A commit sends what was counted in one place. It lasts until its upload has ended, even when its user has signed out
 * meanwhile. Until then nothing is deleted there, and nothing committed a second time; counting goes on.
 */
import { log } from '../../core/log.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { whileAwake } from '../../platform/keepAwake.ts';
import { notCommitted } from '../../synchronization/counts/countUpload.ts';

export interface CountedPlace {
  readonly kind: 'warehouse' | 'hospital';
  readonly id: number;
  readonly name: string;
}

const running = new Set<string>();

const keyOf = ({ customer, userId }: Session, { kind, id }: CountedPlace) =>
  JSON.stringify([customer, String(userId), kind, id]);

export const isCommitting = (place: CountedPlace): boolean =>
  running.has(keyOf(currentSession.select(), place));

/**
 * Gives what the user is to read; nothing when the user has thought better of it, or a commit of the place is under way.
 * Never rejects.
 */
export async function commit(
  place: CountedPlace,
  send: (session: Session) => Promise<NumberedError | undefined>,
): Promise<NumberedError | undefined> {
  const session = currentSession.select();
  const key = keyOf(session, place);
  if (running.has(key)) return undefined;
  running.add(key);
  try {
    return await whileAwake(() => send(session));
  } catch (error) {
    log(`The count of ${place.kind} ${place.id} was not committed:`, error);
    return notCommitted(2038);
  } finally {
    running.delete(key);
  }
}
