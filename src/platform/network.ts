/** Reads which kind of network connection the device has. */

export type Connection =
  'unknown' | 'Ethernet' | 'WiFi' | 'Cell 2G' | 'Cell 3G' | 'Cell 4G' | 'Cell generic' | 'offline';

/** The details of the connection. Many browsers only report whether there is a connection. */
interface NetworkInformation {
  type?: string;
  effectiveType?: string;
}

const cellular: Record<string, Connection> = {
  'slow-2g': 'Cell 2G',
  '2g': 'Cell 2G',
  '3g': 'Cell 3G',
  '4g': 'Cell 4G',
};

const wired: Record<string, Connection> = { ethernet: 'Ethernet', wifi: 'WiFi', none: 'offline' };

export function readConnection(): Connection {
  if (!navigator.onLine) return 'offline';
  const { connection } = navigator as Navigator & { connection?: NetworkInformation };
  const type = connection?.type ?? 'unknown';
  if (type === 'cellular') return cellular[connection?.effectiveType ?? ''] ?? 'Cell generic';
  return wired[type] ?? 'unknown';
}
