/** Leaving a case without saving. */
import type { OpenCase } from './openCase.ts';

/** Takes record, marks and usage back to what they were when the case was opened, or last stored on its page. */
export async function revertCase(_openCase: OpenCase): Promise<void> {
  throw new Error('Not built yet.');
}
