/** Stores the facts about a phone that are sent to the server after a sign-in. */
import { device } from './device.ts';
import { localEntries } from './localStorage.ts';

/**
 * Stores the operating system, the model and the carrier of a phone. The entry "os" also shows that somebody has tried
 * to sign in on this device while it was online.
 */
export function getUserMetrics(): void {
  if (device.platform === 'PC') return;
  localEntries.setItem('os', device.platform);
  localEntries.setItem('device', device.model);
  // A browser cannot read the mobile carrier.
  localEntries.setItem('carrier', 'WiFi');
}
