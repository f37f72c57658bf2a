/** The facts about this device that the server is told after a sign-in. */
import { device } from './device.ts';
import { localEntries } from './localStorage.ts';

/** Stores facts about a phone; a desktop has none. "os" also shows that a user has signed in online before. */
export function getUserMetrics(): void {
  if (device.platform === 'PC') return;
  localEntries.setItem('os', device.platform);
  localEntries.setItem('device', device.model);
  // A browser does not know the carrier of the SIM card. "WiFi" is what a device without a SIM card reports.
  localEntries.setItem('carrier', 'WiFi');
}
