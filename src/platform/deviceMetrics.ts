/** What the server is told about this device after a sign-in. */
import { device } from './device.ts';
import { localEntries } from './localStorage.ts';

/** Also marks a device that has signed in on line before. A desktop has nothing to tell. */
export function getUserMetrics(): void {
  if (device.platform === 'PC') return;
  localEntries.setItem('os', device.platform);
  localEntries.setItem('device', device.model);
  // A browser does not name the SIM's carrier; this is what a device without one reports.
  localEntries.setItem('carrier', 'WiFi');
}
