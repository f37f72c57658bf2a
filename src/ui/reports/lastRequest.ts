/** For pages on which the user can send a new request before the last request was answered. */
import { underOverlay } from '../../core/background.ts';
import { pageFramework } from '../../core/pageFramework.ts';

/**
 * Returns a function that sends a request and shows its answer. Ignores the answer, or the error, if the user has sent
 * a newer request or has left the page.
 */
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
