/**
 * What the uploads of all counts have in common: requests of limited size, one after another, and one notice at the
 * end that tells the user how it went.
 */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import { EndedSession } from '../endedSession.ts';

/** The number of the message that the server has confirmed all units. */
export const committed = 2002;
/** The number of the message that the place has no unsent units. */
export const nothingToCommit = 2025;

export const notCommitted = (number: number): NumberedError =>
  new NumberedError(number, message('msgCouldNotCommit'));

interface Upload<Line> {
  readonly session: Session;
  /** What the server does not have yet. */
  readonly lines: readonly Line[];
  /** Sends these lines, marks those that the server confirms, and gives how many. Nothing without a good answer. */
  readonly send: (lines: readonly Line[]) => Promise<number | undefined>;
  /** Nothing more is sent; the lines stay for the next commit. */
  readonly fail: () => Promise<NumberedError>;
}

/** Gives what the user is to read. Rejects when the device cannot read or mark its units. */
export async function sendCount<Line>({ session, lines, send, fail }: Upload<Line>): Promise<NumberedError> {
  // Somebody of another customer may have signed in while they were read.
  requireOpen(session.customer);
  if (lines.length === 0) return new NumberedError(nothingToCommit, message('lbl_nothing_commit'));
  const branch = await settings.select(session.userId);
  if (!branch) throw new Error('The user has no settings.');
  const batchSize = Number(branch.inventoryCountPostBatchSize);
  const sent = batchSize > 0 ? lines.length : 0;
  let confirmed = 0;
  for (let start = 0; start < sent; start += batchSize) {
    const accepted = await send(lines.slice(start, start + batchSize)).catch(async (error: unknown) => {
      if (error instanceof EndedSession) await fail();
      throw error;
    });
    if (accepted === undefined) {
      requireOpen(session.customer);
      return fail();
    }
    confirmed += accepted;
  }
  const text = `${message('msgInventoryCountSync')}: ${confirmed}`;
  const open = lines.length - confirmed;
  if (open === 0) return new NumberedError(committed, text);
  return new NumberedError(undefined, `${text}\n${message('msgCountNotConfirmed', open)}`);
}
