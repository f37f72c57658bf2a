/**
 * Helps to repeat requests that a phone has interrupted. A phone stops a hidden app after a while and cuts its
 * connections. The app cannot prevent that.
 */
import { afterAwake, isHidden } from '../core/awakeTime.ts';
import { pause } from '../core/pause.ts';

/** Milliseconds to wait after the phone has reported a connection, because it cannot reach a server immediately. */
const settlingTime = 2000;
/** Milliseconds after which the app stops waiting for a network. */
const networkPatience = 15_000;

let timesHidden = 0;
if (typeof document !== 'undefined') {
  document.addEventListener('visibilitychange', () => {
    if (isHidden()) timesHidden++;
  });
}

let leaving = new AbortController();

/** Gives up interrupted work when the user is signed out, so that the work does not continue for the next user. */
export function giveUpBrokenOff(): void {
  leaving.abort();
  leaving = new AbortController();
}

/** Resolves when `holds` returns true, or when the signal is aborted. */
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
  // A user who was away for too long is signed out during this pause, which aborts the signal.
  await pause(settlingTime);
  return !signal.aborted && navigator.onLine;
}

/**
 * Call this when a request begins. If the request gets no answer, the returned function finds out whether to repeat the
 * request. If the app was hidden, the phone may have interrupted the request. The function then waits until the user
 * and the network are back, and resolves with true. It resolves with false if the app was never hidden, if the user is
 * signed out first, or if the network does not return in time.
 */
export function watchSleep(): () => Promise<boolean> {
  const before = isHidden() ? -1 : timesHidden;
  const { signal } = leaving;
  return async () => timesHidden !== before && isBack(signal);
}
