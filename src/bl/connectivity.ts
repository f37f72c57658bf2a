/** Whether the app may talk to the server, and what happens when the network goes away. */
import { afterAwake } from '../core/awakeTime.ts';
import { setUp } from '../database/session/setUp.ts';
import { device } from '../platform/device.ts';
import { onOffline } from '../platform/lifecycle.ts';
import { localEntries } from '../platform/localStorage.ts';
import { type Connection, readConnection } from '../platform/network.ts';
import { signedIn } from './session/signedIn.ts';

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

/** Milliseconds. On the way from one access point to the next a phone has no network for a moment. */
const lossPatience = 5000;

let cancelLoss = () => {};

/** Calls the handler when the network is lost and does not come back, unless the user works without it anyway. */
export function onNetworkLost(handler: () => void): void {
  onOffline(() => {
    cancelLoss();
    // A phone in a pocket goes through many dead places.
    cancelLoss = afterAwake(lossPatience, () => {
      const isNeeded = setUp.get()?.appMode !== 'offLine' && !signedIn.isOffLine;
      if (!isNeeded || readConnection() !== 'offline') return;
      checkConnection();
      handler();
    });
  });
}
