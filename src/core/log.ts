/** Writes to the console of the browser, but only in a development build, and only while `isEnabled` is true. */
import { buildSettings } from './buildSettings.ts';

export const logFlags = { isEnabled: false };

export function log(...message: readonly unknown[]): void {
  if (buildSettings.development && logFlags.isEnabled) console.log(...message);
}
