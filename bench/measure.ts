/**
 * Prints the size and the speed of the app. Ratios compare two measurements of the same run. Times can only be compared
 * with those of other runs on the same machine.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, devices } from '@playwright/test';
import { createServer } from 'vite';
import { findChromium } from '../test/screens/findChromium.ts';
import { firstDay, weight } from './released.ts';

const folder = import.meta.dirname;
const ending = '.bench.ts';

/** Runs the `*.bench.ts` files in pages of the app. Each file exports `run`, which returns the lines to print. */
async function inPages(names: readonly string[]): Promise<void> {
  process.env.SAMPLE = 'large';
  const server = await createServer({
    logLevel: 'error',
    server: { port: 0, strictPort: false, hmr: false },
  });
  await server.listen();
  const address = server.resolvedUrls?.local[0] ?? '';
  for (const name of names) {
    // Start a new browser for each measurement, so that the device has no data yet. The browser needs a profile on the
    // disk: without one, it keeps the databases in another process, where they are many times slower than on a phone.
    const profile = await mkdtemp(join(tmpdir(), 'trelvo-bench-'));
    const context = await chromium.launchPersistentContext(profile, {
      ...devices['Pixel 7'],
      executablePath: findChromium(),
      baseURL: address,
    });
    const tab = await context.newPage();
    await tab.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
    await tab.goto('/empty');
    print(name, await tab.evaluate<string[]>(`import('/bench/${name}${ending}').then(({ run }) => run())`));
    await context.close();
    await rm(profile, { recursive: true });
  }
  await server.close();
}

function print(title: string, lines: readonly string[]): void {
  console.log(`\n${title}\n${lines.map((line) => `  ${line}`).join('\n')}`);
}

const released = { weight, firstDay };

/** Runs the measurements whose titles are in `wanted`, or all if the list is empty. */
export async function measure(wanted: readonly string[]): Promise<void> {
  const files = (await readdir(folder)).filter((file) => file.endsWith(ending));
  const pages = files.map((file) => file.slice(0, -ending.length));
  const titles = [...Object.keys(released), ...pages];
  const unknown = wanted.filter((title) => !titles.includes(title));
  if (unknown.length > 0) throw new Error(`No ${unknown.join(', ')}; there are ${titles.join(', ')}.`);
  const isWanted = (title: string) => wanted.length === 0 || wanted.includes(title);
  for (const [title, run] of Object.entries(released)) if (isWanted(title)) print(title, await run());
  await inPages(pages.filter(isWanted));
}
