/** The installed app on a phone: it opens without a network, and changes to a new version only with one. */
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type RunningCompany, serve } from '../../devserver/serve.ts';
import {
  answer,
  chooseCustomer,
  dialog,
  enter,
  expect,
  expectPage,
  openApp,
  signIn,
  test,
} from './fixtures.ts';

test.use({ serviceWorkers: 'allow' });

/** The versions that are on the device with all their files. */
const versions = (page: Page) =>
  page.evaluate(async () => {
    const names = await caches.keys();
    const pages = await Promise.all(names.map((cacheName) => caches.match('./', { cacheName })));
    return pages.filter(Boolean);
  });

/** The service worker has all files, and the page gets them from it. */
async function waitUntilKept(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller);
}

test('opens without a network, and lets the user sign in', async ({ page, context }) => {
  await signIn(page);
  await waitUntilKept(page);
  await context.setOffline(true);
  await openApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expectPage(page, 'home');
});

test.describe('a new version', () => {
  let folder = '';
  let server: RunningCompany;

  test.beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'trelvo-versions-'));
    await cp(process.env.TRELVO_PAGE ?? '', folder, { recursive: true });
    server = await serve({ port: 0, root: folder });
  });
  test.afterEach(async () => {
    await server.close();
    await rm(folder, { recursive: true });
  });

  async function change(file: string, old: string | RegExp, text: string): Promise<void> {
    const path = join(folder, file);
    await writeFile(path, (await readFile(path, 'utf8')).replace(old, text));
  }

  const start = async (tab: Page) => {
    await tab.goto(server.url);
    await expect(tab.locator('#preferenceSelections')).not.toBeEmpty();
  };

  /** Puts the files, as they stand in the folder, on the server under this title. */
  async function release(title: string): Promise<void> {
    await change('index.html', /<title>[^<]*/, `<title>${title}`);
    await change('serviceWorker.js', /"[^"]+","url":"index.html"/, `"${title}","url":"index.html"`);
  }

  test('waits for a start at which the server answers', async ({ page, context }) => {
    await start(page);
    await waitUntilKept(page);
    await release('New Trelvo');
    await start(page);
    await expect.poll(() => versions(page)).toHaveLength(2);
    await expect(page).toHaveTitle('Trelvo');

    // The page of a guest network answers in the server's place.
    const order = { service: 'checkCustomerSSO', text: '<html></html>' };
    await fetch(`${server.url}/dev/reply`, { method: 'POST', body: JSON.stringify(order) });
    await page.close();
    const next = await context.newPage();
    await start(next);
    await expect(next).toHaveTitle('Trelvo');

    await start(next);
    await expect(next).toHaveTitle('New Trelvo');
    await expect.poll(() => versions(next)).toHaveLength(1);
  });

  test('that fails at its start gives way to the next one', async ({ page }) => {
    await start(page);
    await chooseCustomer(page);
    await waitUntilKept(page);
    const [, main = ''] = /src="\/([^"]+)"/.exec(await readFile(join(folder, 'index.html'), 'utf8')) ?? [];
    await change(main, /^/, 'throw new Error("Release 2 fails");');
    await release('Release 2');
    await page.reload();
    await expect.poll(() => versions(page)).toHaveLength(2);
    await page.reload();
    await expect(page).toHaveTitle('Release 2');
    await expect.poll(() => versions(page)).toHaveLength(1);

    // However often it is opened, there is no other yet.
    await page.reload();
    await expect(page).toHaveTitle('Release 2');
    await change(main, 'throw new Error("Release 2 fails");', '');
    await release('Release 3');
    await page.reload();
    await expect.poll(() => versions(page)).toHaveLength(2);
    await start(page);
    await expect(page).toHaveTitle('Release 3');
    await expect(page.locator('#lblCustomer')).toHaveText('north');
    await expect.poll(() => versions(page)).toHaveLength(1);
  });
});
