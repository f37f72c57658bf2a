/** Tests the installed app on a phone. It opens without a network, and changes to a new version only with a network. */
import { createHash } from 'node:crypto';
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type RunningCompany, serve } from '../../devserver/serve.ts';
import {
  answer,
  chooseCustomer,
  dialog,
  enter,
  enterFirst,
  expect,
  expectPage,
  openApp,
  signIn,
  test,
} from './fixtures.ts';

test.use({ serviceWorkers: 'allow' });

/** Returns the titles of the versions that are completely stored, the oldest first. */
const versions = (page: Page) =>
  page.evaluate(async () => {
    const names = await caches.keys();
    const pages = await Promise.all(names.map((cacheName) => caches.match('./', { cacheName })));
    const texts = await Promise.all(pages.map((found) => found?.text()));
    return texts.flatMap((text) => /<title>([^<]*)/.exec(text ?? '')?.[1] ?? []);
  });

/** Waits until the service worker has stored all files and answers the page's requests. */
async function waitUntilStored(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller);
}

test('opens without a network at both addresses of its start page, and lets the user sign in', async ({
  page,
  context,
}) => {
  await signIn(page);
  await waitUntilStored(page);
  await context.setOffline(true);
  await page.goto('/index.html');
  await expect(page.locator('#preferenceSelections')).not.toBeEmpty();
  await openApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expectPage(page, 'home');
});

test('opens from the device if the web server redirects its root address to the start page', async ({
  page,
  server,
}) => {
  const web = createServer(async ({ url }, response) => {
    if (url === '/') return response.writeHead(302, { location: '/index.html' }).end();
    const file = await fetch(`${server.url}${url}`);
    response.writeHead(file.status, { 'Content-Type': file.headers.get('Content-Type') ?? '' });
    return response.end(Buffer.from(await file.arrayBuffer()));
  });
  await new Promise<void>((resolve) => web.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(web.address() as AddressInfo).port}/`;
  try {
    for (const _ of ['from the web server', 'from the device']) {
      await page.goto(address);
      await expect(page.locator('#preferenceSelections')).not.toBeEmpty();
      await waitUntilStored(page);
    }
  } finally {
    web.closeAllConnections();
    web.close();
  }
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

  const read = (file: string) => readFile(join(folder, file), 'utf8');
  const write = (file: string, text: string) => writeFile(join(folder, file), text);
  const digest = (text: string) => createHash('sha256').update(text).digest('base64');

  /** Changes a file on the web server, and its digest in the service worker's list of files. */
  async function change(file: string, old: string | RegExp, text: string): Promise<void> {
    const before = await read(file);
    const after = before.replace(old, text);
    await write(file, after);
    await write('serviceWorker.js', (await read('serviceWorker.js')).replace(digest(before), digest(after)));
  }

  const mainScript = async () => /src="\/([^"]+)"/.exec(await read('index.html'))?.[1] ?? '';

  const start = async (tab: Page) => {
    await tab.goto(server.url);
    await expect(tab.locator('#preferenceSelections')).not.toBeEmpty();
  };

  /**
   * Removes the time of the last start. Otherwise, the last start would not count as failed, because the next start
   * follows at once.
   */
  const letTimePass = (page: Page) =>
    page.evaluate(async () => {
      for (const version of await caches.keys()) {
        const cache = await caches.open(version);
        const note = await cache.match('./startsLeft');
        if (note) await cache.put('./startsLeft', new Response(await note.text()));
      }
    });

  const release = (title: string) => change('index.html', /<title>[^<]*/, `<title>${title}`);

  async function chooseMode(page: Page, mode: 'Offline' | 'Online'): Promise<void> {
    await page.locator('#btnSetUp').click();
    await page.locator(`#setUp .btn${mode}`).click();
    await page.locator('#setUp .back').click();
    await expectPage(page, 'login');
  }

  test('is offered if the server answers, and is installed at once if nobody has signed in with the old one', async ({
    page,
    context,
  }) => {
    await start(page);
    await chooseCustomer(page);
    await enterFirst(page);
    await waitUntilStored(page);
    // The first start of a version with a new number deletes the stored data.
    await change(await mainScript(), /"24\.12\.0"/g, '"24.12.1"');
    await release('Release 2');
    await start(page);
    await expect.poll(() => versions(page)).toHaveLength(2);

    // After five quick starts, the old version must not count as broken.
    await context.setOffline(true);
    for (let count = 0; count < 5; count++) await page.goto(server.url, { waitUntil: 'commit' });
    await start(page);
    await expect(page).toHaveTitle('Trelvo');
    await context.setOffline(false);

    // Do not offer the new version if a guest network answers instead of the server.
    const order = { service: 'checkCustomerSSO', text: '<html></html>' };
    await fetch(`${server.url}/dev/reply`, { method: 'POST', body: JSON.stringify(order) });
    await start(page);
    await expect(page.locator('#lblCustomer')).toHaveText('north');
    await expect(dialog(page)).toBeHidden();

    await chooseMode(page, 'Offline');
    await start(page);
    await expect(page.locator('#preferenceSelections')).toContainText('Off-line');
    await expect(dialog(page)).toBeHidden();
    await chooseMode(page, 'Online');

    await start(page);
    await expect(dialog(page)).toContainText('you have to sign in once with a network.');
    // The network is lost before the user agrees.
    await context.setOffline(true);
    await dialog(page).getByRole('button', { name: 'Now' }).click();
    await expect(dialog(page)).toContainText('so the app was not updated');
    await answer(page, 'OK');
    await enter(page);
    await expect(dialog(page)).toContainText('2034');
    await answer(page, 'OK');
    await expectPage(page, 'home');
    await expect(page).toHaveTitle('Trelvo');

    // After "Later", the user gets the newest version next, without the versions in between.
    await context.setOffline(false);
    await release('Release 3');
    await start(page);
    await dialog(page).getByRole('button', { name: 'Later' }).click();
    await expect.poll(async () => (await versions(page)).at(-1)).toBe('Release 3');
    await start(page);
    await dialog(page).getByRole('button', { name: 'Now' }).click();
    await expect(page).toHaveTitle('Release 3');
    const hint = page.getByText('Please sign in once with a network.');
    await expect(hint).toBeVisible();
    await expect.poll(() => versions(page)).toHaveLength(1);

    // Nobody has signed in with Release 3, so its sign-in may be broken. Release 4 is installed without a question.
    await release('Release 4');
    await expect(async () => {
      await start(page);
      await expect(page).toHaveTitle('Release 4', { timeout: 1000 });
    }).toPass();
    await chooseCustomer(page);
    await enterFirst(page);
    await page.locator('#btnLogout').click();
    await expectPage(page, 'login');
    await expect(hint).toBeHidden();
  });

  test('is offered at the sign-in if the server requires a newer version, also in Off-line mode', async ({
    page,
  }) => {
    await start(page);
    await chooseCustomer(page);
    await enterFirst(page);
    await waitUntilStored(page);
    await page.locator('#btnLogout').click();
    const order = { user: 'rep7', build: '99.1.0', required: 'Y' };
    await fetch(`${server.url}/dev/user`, { method: 'POST', body: JSON.stringify(order) });
    await change(await mainScript(), /"24\.12\.0"/g, '"99.1.0"');
    await release('Release 2');

    await enter(page);
    await expect(dialog(page)).toContainText('The app is downloading its new version');
    await answer(page, 'OK');
    await expect.poll(() => versions(page)).toHaveLength(2);
    await enter(page);
    await expect(dialog(page)).toContainText('You must update to the newest app version');
    await dialog(page).getByRole('button', { name: 'Later' }).click();

    await chooseMode(page, 'Offline');
    await enter(page);
    await expect(dialog(page)).toContainText('1080');
    await dialog(page).getByRole('button', { name: 'Now' }).click();
    await expect(page).toHaveTitle('Release 2');
    await chooseMode(page, 'Online');
    await chooseCustomer(page);
    await enterFirst(page);
  });

  /** Makes the browser look for a new version. Returns "installed" if all files were stored, and else "redundant". */
  const fetchVersion = (page: Page) =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      const worker = (await registration.update()).installing;
      while (worker?.state === 'installing') {
        await new Promise((resolve) => worker.addEventListener('statechange', resolve, { once: true }));
      }
      return worker?.state;
    });

  test('is stored only if every file is exactly the one that was built', async ({ page }) => {
    await start(page);
    await waitUntilStored(page);
    const main = await mainScript();
    const oldPage = await read('index.html');
    await change(main, /$/, '\n// Release 2');
    await release('Release 2');
    const [newPage, newMain] = [await read('index.html'), await read(main)];

    // Many web servers answer with the start page if a file is missing.
    await write(main, newPage);
    expect(await fetchVersion(page)).toBe('redundant');
    await write(main, newMain);
    await write('index.html', oldPage);
    expect(await fetchVersion(page)).toBe('redundant');
    expect(await versions(page)).toHaveLength(1);

    await write('index.html', newPage);
    expect(await fetchVersion(page)).toBe('installed');
    await start(page);
    await expect(page).toHaveTitle('Release 2');
  });

  test('is found even if all its files have the same date as the files of the old version', async ({
    page,
  }) => {
    // Like most web servers, this one recognises a changed file by its time and length. The time never changes here.
    const web = createServer(async ({ url, headers }, response) => {
      const file = await fetch(`${server.url}${url}`);
      const body = Buffer.from(await file.arrayBuffer());
      const tag = `"5e0be100-${body.length.toString(16)}"`;
      if (headers['if-none-match'] === tag) return response.writeHead(304, { ETag: tag }).end();
      const type = file.headers.get('Content-Type') ?? '';
      return response.writeHead(file.status, { 'Content-Type': type, ETag: tag }).end(body);
    });
    await new Promise<void>((resolve) => web.listen(0, '127.0.0.1', resolve));
    try {
      await page.goto(`http://127.0.0.1:${(web.address() as AddressInfo).port}/`);
      await waitUntilStored(page);
      await release('Ovlert');
      // The new title is as long as the old one, so only the length of the service worker changes.
      await change('serviceWorker.js', /$/, ' ');
      expect(await fetchVersion(page)).toBe('installed');
    } finally {
      web.closeAllConnections();
      web.close();
    }
  });

  test('is replaced by the next version without a question if it fails at its start', async ({ page }) => {
    await start(page);
    await chooseCustomer(page);
    await waitUntilStored(page);
    const main = await mainScript();
    await change(main, /^/, 'throw new Error("Release 2 fails");');
    await release('Release 2');
    await page.reload();
    await expect.poll(() => versions(page)).toHaveLength(2);
    await page.reload();
    await expect(page).toHaveTitle('Release 2');
    await expect.poll(() => versions(page)).toHaveLength(1);

    // The broken version stays until there is a newer one.
    await page.reload();
    await expect(page).toHaveTitle('Release 2');
    await change(main, 'throw new Error("Release 2 fails");', '');
    await release('Release 3');
    await page.reload();
    await expect.poll(() => versions(page)).toHaveLength(2);
    await letTimePass(page);
    await start(page);
    await expect(page).toHaveTitle('Release 3');
    await expect(page.locator('#lblCustomer')).toHaveText('north');
    await expect.poll(() => versions(page)).toHaveLength(1);
  });
});
