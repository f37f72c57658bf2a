/** What the Save button does once the case has passed its checks. */
import type { NumberedError } from '../../core/NumberedError.ts';
import type { OpenCase } from './openCase.ts';

/**
 * `sent`: the server has everything, and the open case has the server's id.
 * `refused`: the server keeps its own values, and the device shows them again after the next download.
 * `offLine`: stored, and to be sent by a Case Sync.
 * `notSent`: the same, after something went wrong on the way.
 */
export type SaveResult = 'sent' | 'refused' | 'offLine' | 'notSent';

export interface SaveOutcome {
  readonly result: SaveResult;
  /** What the user is to read, in the place of any word of success. */
  readonly notice: NumberedError | undefined;
}

/** Stores the case and, on line, sends it. Rejects with a `NumberedError` when it could not even be stored. */
export async function saveCase(_openCase: OpenCase): Promise<SaveOutcome> {
  throw new Error('Not built yet.');
}
