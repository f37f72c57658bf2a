/** Timers that stand still while the app is hidden, since a phone may stop a hidden app at any moment. */

// Logic that runs under Node is always awake.
const page = typeof document === 'undefined' ? undefined : document;

export const isHidden = (): boolean => page?.visibilityState === 'hidden';

/** Runs the work after so many milliseconds, unless the function that it gives is called before. */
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
