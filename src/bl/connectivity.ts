/** Decides whether the app can send requests to the server, and notices when the network is lost. */
import { afterAwake } from '../core/awakeTime.ts';
import { setUp } from '../database/session/setUp.ts';
import { device } from '../platform/device.ts';
import { onOffline } from '../platform/lifecycle.ts';
import { localEntries } from '../platform/localStorage.ts';
import { type Connection, readConnection } from '../platform/network.ts';
import { signedIn } from './session/signedIn.ts';

/** Also stores the type of the connection. On a desktop computer, the type is always "WiFi". */
export function checkConnection(): Connection {
  const connection = device.platform === 'PC' ? 'WiFi' : readConnection();
  localEntries.setItem('network', connection);
  return connection;
}

export function isOnline(): boolean {
  return checkConnection() !== 'offline' && setUp.get()?.appMode === 'onLine';
}

/** Milliseconds until the app reports a lost network. */
const lossPatience = 5000;

let cancelLoss = () => {};

/** Calls the handler when the network has been lost for some seconds, unless the user works off line. */
export function onNetworkLost(handler: () => void): void {
  onOffline(() => {
    cancelLoss();
    // Wait, because a phone often loses its signal for a few seconds, for example between two access points.
    cancelLoss = afterAwake(lossPatience, () => {
      const isNeeded = setUp.get()?.appMode !== 'offLine' && !signedIn.isOffLine;
      if (!isNeeded || readConnection() !== 'offline') return;
      checkConnection();
      handler();
    });
  });
}
