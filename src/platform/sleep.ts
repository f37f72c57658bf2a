/**
 * Repeats work that a phone has interrupted. A phone lets a hidden app run for a while, then stops it and cuts its
 * connections. The app cannot prevent that, so the work continues when the user is back.
 */
import { afterAwake, isHidden } from '../core/awakeTime.ts';
import { pause } from '../core/pause.ts';

/** Milliseconds. A phone that returns to a network reports a connection before it can reach a server. */
const settlingTime = 2000;
/** Milliseconds. The user must not wait for a network for ever. */
const networkPatience = 15_000;

let timesHidden = 0;
if (typeof document !== 'undefined') {
  document.addEventListener('visibilitychange', () => {
    if (isHidden()) timesHidden++;
  });
}

let leaving = new AbortController();

/** Abandons interrupted work when the user is signed out, so that it does not continue for the next user. */
export function giveUpBrokenOff(): void {
  leaving.abort();
  leaving = new AbortController();
}

/** Resolves when the condition is true, which is checked at each event, or when the signal is aborted. */
function until(target: EventTarget, event: string, holds: () => boolean, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!holds() && !signal.aborted) return;
      target.removeEventListener(event, look);
      signal.removeEventListener('abort', look);
      resolve();
    };
    target.addEventListener(event, look);
    signal.addEventListener('abort', look);
    look();
  });
}

async function isBack(signal: AbortSignal): Promise<boolean> {
  await until(document, 'visibilitychange', () => !isHidden(), signal);
  const patience = new AbortController();
  const end = () => patience.abort();
  const cancel = afterAwake(networkPatience, end);
  signal.addEventListener('abort', end);
  if (!signal.aborted) await until(window, 'online', () => navigator.onLine, patience.signal);
  signal.removeEventListener('abort', end);
  cancel();
  // A user who was away for too long is signed out during this pause.
  await pause(settlingTime);
  return !signal.aborted && navigator.onLine;
}

/**
 * Call this when work begins, and the returned function if the work gets no answer. The returned function returns false
 * if the app was never hidden, because then the phone did not interrupt the work. If the app was hidden, it waits until
 * the user and the network are back, and returns true if the work can be repeated.
 */
export function watchSleep(): () => Promise<boolean> {
  const before = isHidden() ? -1 : timesHidden;
  const { signal } = leaving;
  return async () => timesHidden !== before && isBack(signal);
}
