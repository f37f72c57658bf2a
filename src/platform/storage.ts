/** Asks the browser to keep the app's data when space runs out. The browser may refuse without asking the user. */
import { device } from './device.ts';

export async function keepStorage(): Promise<void> {
  if (device.platform !== 'PC') await navigator.storage?.persist?.();
}
