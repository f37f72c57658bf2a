/** For a page that asks the server for what it shows, and whose user can ask anew before there is an answer. */
import { underOverlay } from '../../core/background.ts';
import { pageFramework } from '../../core/pageFramework.ts';

/** Only the answer to the last request is shown, or its failure, and neither once the user has left the page. */
export function lastRequest() {
  let last: unknown;
  return async <T>(request: () => Promise<T>, show: (answer: T) => void): Promise<void> => {
    const isHere = pageFramework.thisVisit();
    last = request;
    const isAwaited = () => last === request && isHere();
    await underOverlay(async () => {
      try {
        const answer = await request();
        if (isAwaited()) show(answer);
      } catch (error) {
        if (isAwaited()) throw error;
      }
    });
  };
}
