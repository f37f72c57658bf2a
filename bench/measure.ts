/**
 * Prints what the app weighs and how fast it is, on this machine. Ratios are taken within one run; times are for
 * comparing one run with the next on the same machine.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type Browser, chromium, devices, type Response } from '@playwright/test';
import { build, createServer, loadEnv } from 'vite';
import { serve } from '../devserver/serve.ts';
import { findChromium } from '../test/screens/findChromium.ts';

const folder = import.meta.dirname;

async function firstLoad(browser: Browser): Promise<string[]> {
  const page = await mkdtemp(join(tmpdir(), 'trelvo-bench-'));
  // As released, without the pages of development, but with the addresses of the sample company.
  Object.assign(process.env, loadEnv('development', process.cwd()), { VITE_DEVELOPMENT: '' });
  await build({ logLevel: 'error', build: { outDir: page, emptyOutDir: true } });
  const server = await serve({ port: 0, root: page });
  const tab = await browser.newPage({ ...devices['Pixel 7'], serviceWorkers: 'block' });
  const responses: Response[] = [];
  tab.on('response', (response) => responses.push(response));
  const start = performance.now();
  await tab.goto(server.url);
  await tab.waitForSelector('#preferenceSelections:not(:empty)');
  const usable = performance.now() - start;
  await tab.waitForSelector('#splash', { state: 'detached' });
  const shown = performance.now() - start;
  const bodies = await Promise.all(responses.map((response) => response.body()));
  const weights = bodies.map((body) => gzipSync(body).length / 1024);
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  const engine = Math.max(...weights);
  await tab.close();
  await server.close();
  await rm(page, { recursive: true });
  return [
    `${total.toFixed(0)} KB in ${bodies.length} files, compressed; ${engine.toFixed(0)} of them are the SQL engine`,
    `sign-in page ready after ${usable.toFixed(0)} ms, the splash gone after ${shown.toFixed(0)} ms`,
  ];
}

/** Every `*.bench.ts` runs in a page of the app's source, against the large sample company. */
async function inPage(): Promise<void> {
  process.env.SAMPLE = 'large';
  const server = await createServer({
    logLevel: 'error',
    server: { port: 0, strictPort: false, hmr: false },
  });
  await server.listen();
  const address = server.resolvedUrls?.local[0] ?? '';
  for (const file of (await readdir(folder)).filter((name) => name.endsWith('.bench.ts'))) {
    // A browser of its own: each starts on an empty device. With a profile on the disk, since a browser without one
    // keeps the databases in another process, where they are many times slower than on a phone.
    const profile = await mkdtemp(join(tmpdir(), 'trelvo-bench-'));
    const context = await chromium.launchPersistentContext(profile, {
      ...devices['Pixel 7'],
      executablePath: findChromium(),
      baseURL: address,
    });
    const tab = await context.newPage();
    await tab.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
    await tab.goto('/empty');
    const lines = await tab.evaluate<string[]>(`import('/bench/${file}').then(({ run }) => run())`);
    print(file.replace('.bench.ts', ''), lines);
    await context.close();
    await rm(profile, { recursive: true });
  }
  await server.close();
}

function print(title: string, lines: readonly string[]): void {
  console.log(`\n${title}\n${lines.map((line) => `  ${line}`).join('\n')}`);
}

export async function measure(): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    print('first load', await firstLoad(browser));
    await inPage();
  } finally {
    await browser.close();
  }
}
