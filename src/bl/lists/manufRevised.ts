import { manufRevisedChoises, type RevisedChoice } from '../../database/lists/manufRevisedChoises.ts';
import { currentSession } from '../../database/session/currentSession.ts';

export const manufRevised = {
  /**
   * Returns the possible manufacturers of the implant that a revision surgery replaces. Includes choices that are no
   * longer offered, because old cases can contain them.
   */
  getAll: (): Promise<RevisedChoice[]> => manufRevisedChoises.selectAll(currentSession.select().userId),
};
