/** Keeps a phone from going to sleep while long work runs. */
import { log } from '../core/log.ts';
import { device } from './device.ts';

/** Holds until the function that it gives is called. The browser lets go whenever the page is hidden. */
export function keepAwake(): () => void {
  if (device.platform === 'PC' || !('wakeLock' in navigator)) return () => undefined;
  const held = new AbortController();
  const hold = async () => {
    if (document.visibilityState !== 'visible') return;
    try {
      const lock = await navigator.wakeLock.request('screen');
      if (held.signal.aborted) await lock.release();
      else held.signal.addEventListener('abort', () => void lock.release());
    } catch (error) {
      // With a nearly empty battery the phone refuses.
      log('The phone may go to sleep:', error);
    }
  };
  document.addEventListener('visibilitychange', hold, { signal: held.signal });
  void hold();
  return () => held.abort();
}

export async function whileAwake<T>(work: () => Promise<T>): Promise<T> {
  const letSleep = keepAwake();
  try {
    return await work();
  } finally {
    letSleep();
  }
}
