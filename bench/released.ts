/** Measures the app as it is released: without the pages for developers, but with the sample company as its server. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type BrowserContext, chromium, devices, type Page, type Response } from '@playwright/test';
import { build } from 'vite';
import { setLine } from '../devserver/line.ts';
import { serve } from '../devserver/serve.ts';
import { findChromium } from '../test/screens/findChromium.ts';
import { slowProcessor } from './slowProcessor.ts';
import { time } from './timing.ts';

async function withFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'trelvo-bench-'));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** Builds the app and serves it. `work` receives the address of the app. */
const withRelease = (work: (url: string) => Promise<string[]>) =>
  withFolder(async (root) => {
    process.env.VITE_DEVELOPMENT = '';
    await build({ mode: 'development', logLevel: 'error', build: { outDir: root, emptyOutDir: true } });
    const server = await serve({ port: 0, root, size: 'large' });
    try {
      return await work(server.url);
    } finally {
      await server.close();
    }
  });

/** Starts a browser with a profile on the disk, because the databases are much slower without one. */
const withBrowser = <T>(work: (context: BrowserContext) => Promise<T>) =>
  withFolder(async (profile) => {
    const context = await chromium.launchPersistentContext(profile, {
      ...devices['Pixel 7'],
      executablePath: findChromium(),
    });
    context.setDefaultTimeout(600_000);
    try {
      return await work(context);
    } finally {
      await context.close();
    }
  });

/** Opens the app, and resolves when the sign-in page can be used. */
async function open(page: Page, url: string): Promise<void> {
  await page.goto(url);
  await page.waitForSelector('#splash', { state: 'detached' });
}

/** Measures the files that a phone loads to open the app. This is fast enough for every check of the project. */
export const weight = () =>
  withRelease((url) =>
    withBrowser(async (context) => {
      const page = await context.newPage();
      const responses: Response[] = [];
      page.on('response', (response) => responses.push(response));
      await open(page, url);
      const bodies = await Promise.all(responses.map((response) => response.body()));
      const weights = bodies.map((body) => gzipSync(body).length / 1024);
      const total = weights.reduce((sum, one) => sum + one, 0);
      return [
        `${total.toFixed(0)} KB to load, compressed; ${Math.max(...weights).toFixed(0)} of them are the SQL engine`,
      ];
    }),
  );

async function signIn(page: Page): Promise<void> {
  await page.locator('#linkToCustomer').click();
  await page.locator('#txtCustomer').fill('north');
  await page.locator('#btnCustomerSelect').click();
  await page.locator('#txtUserName').fill('rep7');
  await page.locator('#txtPassword').fill('Secret12');
  await page.locator('#btnSignIn').click();
}

interface Conditions {
  readonly slowedBy?: number;
  readonly mbit?: number;
}

/** Returns the seconds until the sign-in page can be used, and those from the sign-in to the home page. */
const spendFirstDay = (url: string, { slowedBy = 1, mbit }: Conditions) =>
  withBrowser(async (context) => {
    const browser = context.browser();
    const release = slowedBy > 1 && browser ? await slowProcessor(browser, slowedBy) : undefined;
    setLine(mbit ? { mbit, delay: 60 } : {});
    try {
      const page = await context.newPage();
      const opening = await time(() => open(page, url));
      await signIn(page);
      const download = await time(() => page.waitForSelector('#home.current'));
      return { opening: opening / 1000, download: download / 1000 };
    } finally {
      await release?.();
    }
  });

/**
 * Measures the first use of the app: a representative opens the app, signs in, and downloads a large catalog. This is
 * done on this machine, then with a processor as slow as a phone's, and then also with a slow connection.
 */
export const firstDay = () =>
  withRelease(async (url) => {
    const days = [
      await spendFirstDay(url, {}),
      await spendFirstDay(url, { slowedBy: 4 }),
      await spendFirstDay(url, { slowedBy: 4, mbit: 6 }),
    ];
    const seconds = (field: 'opening' | 'download') =>
      days.map((day) => `${day[field].toFixed(1)} s`).join(', ');
    return [
      'on this machine, on a processor slowed four times, and there over a line of 6 Mbit/s:',
      `  ready for the user after ${seconds('opening')}, splash included`,
      `  first download, 100,000 items and their GTINs: ${seconds('download')}`,
    ];
  });
