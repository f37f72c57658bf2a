import { manufRevisedChoises, type RevisedChoice } from '../../database/lists/manufRevisedChoises.ts';
import { currentSession } from '../../database/session/currentSession.ts';

export const manufRevised = {
  /** The answers that a revision surgery can have, those that are no longer offered too. */
  getAll: (): Promise<RevisedChoice[]> => manufRevisedChoises.selectAll(currentSession.select().userId),
};
