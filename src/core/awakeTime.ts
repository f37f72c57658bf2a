/**
 * Timers that stop while the app is hidden. A phone can pause a hidden app for hours, and usual timers would end as
 * soon as the user returns.
 */

// Undefined in Node, where the tests run the logic without a page.
const page = typeof document === 'undefined' ? undefined : document;

export const isHidden = (): boolean => page?.visibilityState === 'hidden';

/** Calls `work` after the app has been visible for `time` milliseconds. The returned function cancels the timer. */
export function afterAwake(time: number, work: () => void): () => void {
  let left = time;
  let since = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    if (timer !== undefined) left -= performance.now() - since;
    clearTimeout(timer);
    timer = undefined;
  };
  const follow = () => {
    stop();
    if (isHidden()) return;
    since = performance.now();
    timer = setTimeout(() => {
      cancel();
      work();
    }, left);
  };
  const cancel = () => {
    stop();
    page?.removeEventListener('visibilitychange', follow);
  };
  page?.addEventListener('visibilitychange', follow);
  follow();
  return cancel;
}
