/** Prevents a phone from switching off its screen while long work runs. */
import { log } from '../core/log.ts';
import { device } from './device.ts';

/**
 * Keeps the screen on until the returned function is called. The browser releases the lock when the app is hidden, so a
 * new lock is requested when the app is shown again.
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
      // A phone refuses the request, for example, if its battery is nearly empty.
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
