/** Whether the app may talk to the server, and what happens when the network goes away. */
import { setUp } from '../database/session/setUp.ts';
import { device } from '../platform/device.ts';
import { onOffline } from '../platform/lifecycle.ts';
import { localEntries } from '../platform/localStorage.ts';
import { type Connection, readConnection } from '../platform/network.ts';

/** Notes the connection for those who ask later. A desktop browser always reports a network. */
export function checkConnection(): Connection {
  const connection = device.platform === 'PC' ? 'WiFi' : readConnection();
  localEntries.setItem('network', connection);
  return connection;
}

/** True when the user works on line and the device has a network. */
export function isOnline(): boolean {
  return checkConnection() !== 'offline' && setUp.get()?.appMode === 'onLine';
}

/** Calls the handler when the network is lost, unless the user has chosen to work off line. */
export function onNetworkLost(handler: () => void): void {
  onOffline(() => {
    if (setUp.get()?.appMode === 'offLine') return;
    checkConnection();
    handler();
  });
}
