/** Timers that pause while the app is hidden, because a phone may stop a hidden app at any moment. */

// Undefined in Node, where the tests run the logic. The app is never hidden there.
const page = typeof document === 'undefined' ? undefined : document;

export const isHidden = (): boolean => page?.visibilityState === 'hidden';

/** Runs the work after this time in milliseconds, unless the returned function is called before. */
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
