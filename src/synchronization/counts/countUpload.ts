/**
 * The common steps of the uploads of warehouse counts and hospital counts. The lines of a count are sent in several
 * requests of limited size.
 */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import { EndedSession } from '../endedSession.ts';

/** The message number if the server has confirmed all units. */
export const committed = 2002;
/** The message number if there are no unsent units. */
export const nothingToCommit = 2025;

export const notCommitted = (number: number): NumberedError =>
  new NumberedError(number, message('msgCouldNotCommit'));

interface Upload<Line> {
  readonly session: Session;
  readonly lines: readonly Line[];
  /**
   * Sends some of the lines, and stores which lines the server has confirmed. Returns the number of confirmed lines, or
   * undefined if there is no valid answer.
   */
  readonly send: (lines: readonly Line[]) => Promise<number | undefined>;
  /**
   * Stores that the unsent lines have failed, and returns the message for the user. The next upload repeats these
   * lines.
   */
  readonly fail: () => Promise<NumberedError>;
}

/** Returns the message for the user. Rejects if a table cannot be read or changed. */
export async function sendCount<Line>({ session, lines, send, fail }: Upload<Line>): Promise<NumberedError> {
  // A user of another company may have signed in while the lines were read. Then another database is open.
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
