/** The debug log. Only a development build writes it, and only once it has been switched on. */
import { buildSettings } from './buildSettings.ts';

export const logFlags = { isEnabled: false };

export function log(...message: readonly unknown[]): void {
  if (buildSettings.development && logFlags.isEnabled) console.log(...message);
}
