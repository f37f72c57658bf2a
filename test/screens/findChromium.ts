import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Returns the program that `CHROMIUM_PATH` names, or else the first Chromium in the folders of `PATH`. */
export function findChromium(): string {
  const folders = (process.env.PATH ?? '').split(delimiter);
  // Prefer the headless shell, which cannot draw windows, and needs half the time.
  const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];
  const paths = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  const found = [process.env.CHROMIUM_PATH ?? '', ...paths].find((path) => path && isProgram(path));
  if (found) return found;
  throw new Error(
    'The browser tests need Chromium: install it (on Debian "apt-get install chromium-headless-shell"), or set CHROMIUM_PATH to the program.',
  );
}
