/** Keeps a phone from going to sleep while long work runs. */
import { log } from '../core/log.ts';
import { device } from './device.ts';

/**
 * Keeps the phone awake until the returned function is called. The browser releases the lock whenever the page is
 * hidden, so it is requested again when the page is shown.
 */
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
      // A phone with a nearly empty battery refuses.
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
