import { manufRevisedChoises, type RevisedChoice } from '../../database/lists/manufRevisedChoises.ts';
import { currentSession } from '../../database/session/currentSession.ts';

export const manufRevised = {
  /**
   * Returns the possible manufacturers of the implant that a revision surgery replaces. Old cases can contain choices
   * that are no longer offered, so these are included.
   */
  getAll: (): Promise<RevisedChoice[]> => manufRevisedChoises.selectAll(currentSession.select().userId),
};
