/** Puts the open case into its tables, marked as not yet accepted by the server. */
import type { OpenCase } from './openCase.ts';

/**
 * One transaction over all tables. Afterwards `original` is what was stored, `isUnsaved` is true, and a new case has
 * the number that it carries until the server has accepted it. Rejects with a `NumberedError` when nothing is stored.
 */
export async function storeCase(_openCase: OpenCase): Promise<void> {
  throw new Error('Not built yet.');
}
