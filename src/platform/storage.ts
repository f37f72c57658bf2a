/** Asks the browser to keep this app's data when the phone runs short of room. It may say no without asking. */
import { device } from './device.ts';

export async function keepStorage(): Promise<void> {
  if (device.platform !== 'PC') await navigator.storage?.persist?.();
}
