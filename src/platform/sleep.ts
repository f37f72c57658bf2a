/**
 * What a phone does to a hidden app: it lets it run for a while, then it stops it and cuts its connections. Nothing
 * prolongs that. So work that was broken off goes on when the user is back.
 */
import { afterAwake, isHidden } from '../core/awakeTime.ts';
import { pause } from '../core/pause.ts';

/** Milliseconds. On its way back into the network a phone is connected before it can reach anybody. */
const settlingTime = 2000;
/** Without a network the user must not wait for ever. */
const networkPatience = 15_000;

let timesHidden = 0;
if (typeof document !== 'undefined') {
  document.addEventListener('visibilitychange', () => {
    if (isHidden()) timesHidden++;
  });
}

let leaving = new AbortController();

/** The user is signed out, and nothing that was broken off goes on for whoever comes next. */
export function giveUpBrokenOff(): void {
  leaving.abort();
  leaving = new AbortController();
}

/** Resolves when the condition holds, which the event announces, or when nobody waits for it any more. */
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
  // Whoever was away for too long is signed out by then.
  await pause(settlingTime);
  return !signal.aborted && navigator.onLine;
}

/**
 * Called when work begins. Once that has got no answer, the function that it gives says whether the phone is to blame;
 * it waits until the user and the network are back, and the work can be done again.
 */
export function watchSleep(): () => Promise<boolean> {
  const before = isHidden() ? -1 : timesHidden;
  const { signal } = leaving;
  return async () => timesHidden !== before && isBack(signal);
}
