/** The browser of this machine: the one that is set, or the first on the path. */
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

export function findChromium(): string {
  const folders = (process.env.PATH ?? '').split(delimiter);
  // The first has no window to draw, and takes half the time of the others.
  const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];
  const paths = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  const found = [process.env.CHROMIUM_PATH ?? '', ...paths].find((path) => path && isProgram(path));
  if (found) return found;
  throw new Error(
    'The browser tests need Chromium: install it (on Debian "apt-get install chromium-headless-shell"), or set CHROMIUM_PATH to the program.',
  );
}
