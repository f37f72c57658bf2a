/**
 * A representative's first day with the app, as it is released: it is opened, the user signs in, and the sample company
 * sends a large catalog. Once on this machine as it is, then as on a phone, then on a phone with a weak line.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { chromium, devices, type Page, type Response } from '@playwright/test';
import { build, loadEnv } from 'vite';
import { setLine } from '../devserver/line.ts';
import { type RunningCompany, serve } from '../devserver/serve.ts';
import { findChromium } from '../test/screens/findChromium.ts';
import { slowProcessor } from './slowProcessor.ts';
import { time } from './timing.ts';

interface Conditions {
  readonly slowedBy?: number;
  readonly mbit?: number;
}

async function signIn(page: Page): Promise<void> {
  await page.locator('#linkToCustomer').click();
  await page.locator('#txtCustomer').fill('north');
  await page.locator('#btnCustomerSelect').click();
  await page.locator('#txtUserName').fill('rep7');
  await page.locator('#txtPassword').fill('Secret12');
  await page.locator('#btnSignIn').click();
}

/** Seconds until the sign-in page can be used, and from the sign-in to the home page. */
async function spendFirstDay({ url }: RunningCompany, { slowedBy = 1, mbit }: Conditions) {
  // With a profile on the disk, since a browser without one keeps the databases in another process.
  const profile = await mkdtemp(join(tmpdir(), 'trelvo-bench-'));
  const context = await chromium.launchPersistentContext(profile, {
    ...devices['Pixel 7'],
    executablePath: findChromium(),
  });
  context.setDefaultTimeout(600_000);
  const browser = context.browser();
  const release = slowedBy > 1 && browser ? await slowProcessor(browser, slowedBy) : undefined;
  setLine(mbit ? { mbit, delay: 60 } : {});
  const page = await context.newPage();
  const responses: Response[] = [];
  page.on('response', (response) => responses.push(response));
  try {
    const opening = await time(async () => {
      await page.goto(url);
      await page.waitForSelector('#splash', { state: 'detached' });
    });
    const bodies = await Promise.all(responses.map((response) => response.body()));
    await signIn(page);
    const download = await time(() => page.waitForSelector('#home.current'));
    return { bodies, opening: opening / 1000, download: download / 1000 };
  } finally {
    await release?.();
    await context.close();
    await rm(profile, { recursive: true });
  }
}

export async function firstDay(): Promise<string[]> {
  const root = await mkdtemp(join(tmpdir(), 'trelvo-bench-'));
  // As released, without the pages of development, but with the addresses of the sample company.
  Object.assign(process.env, loadEnv('development', process.cwd()), { VITE_DEVELOPMENT: '' });
  await build({ logLevel: 'error', build: { outDir: root, emptyOutDir: true } });
  const server = await serve({ port: 0, root, size: 'large' });
  try {
    const here = await spendFirstDay(server, {});
    const phone = await spendFirstDay(server, { slowedBy: 4 });
    const weakLine = await spendFirstDay(server, { slowedBy: 4, mbit: 6 });
    const weights = here.bodies.map((body) => gzipSync(body).length / 1024);
    const total = weights.reduce((sum, weight) => sum + weight, 0);
    const seconds = (field: 'opening' | 'download') =>
      [here, phone, weakLine].map((day) => `${day[field].toFixed(1)} s`).join(', ');
    return [
      `${total.toFixed(0)} KB to load, compressed; ${Math.max(...weights).toFixed(0)} of them are the SQL engine`,
      'on this machine, on a processor slowed four times, and there over a line of 6 Mbit/s:',
      `  ready for the user after ${seconds('opening')}, splash included`,
      `  first download, 100,000 items and their GTINs: ${seconds('download')}`,
    ];
  } finally {
    await server.close();
    await rm(root, { recursive: true });
  }
}
