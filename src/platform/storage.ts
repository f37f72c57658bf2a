/** Asks the browser not to delete the app's data when the device has little space left. The browser may refuse. */
import { device } from './device.ts';

export async function keepStorage(): Promise<void> {
  if (device.platform !== 'PC') await navigator.storage?.persist?.();
}
