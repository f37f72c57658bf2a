/** The installed app on a phone: it opens without a network, and changes to a new version only with one. */
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type RunningCompany, serve } from '../../devserver/serve.ts';
import { answer, dialog, enter, expect, expectPage, openApp, signIn, test } from './fixtures.ts';

test.use({ serviceWorkers: 'allow' });

/** The names of the versions that are on the device. */
const versions = (page: Page) => page.evaluate(() => caches.keys());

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

  test.beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), 'trelvo-versions-'));
    await cp(process.env.TRELVO_PAGE ?? '', folder, { recursive: true });
    server = await serve({ port: 0, root: folder });
  });
  test.afterAll(async () => {
    await server.close();
    await rm(folder, { recursive: true });
  });

  async function change(file: string, old: string | RegExp, text: string): Promise<void> {
    const path = join(folder, file);
    await writeFile(path, (await readFile(path, 'utf8')).replace(old, text));
  }

  test('waits for a start at which the server answers', async ({ page, context }) => {
    const start = async (tab: Page) => {
      await tab.goto(server.url);
      await expect(tab.locator('#preferenceSelections')).not.toBeEmpty();
    };
    await start(page);
    await waitUntilKept(page);
    await change('index.html', '<title>Trelvo', '<title>New Trelvo');
    await change('serviceWorker.js', /"[0-9a-f]+","url":"index.html"/, '"1","url":"index.html"');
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
});
