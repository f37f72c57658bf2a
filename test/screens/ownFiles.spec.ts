/** The installed app on a phone: it opens without a network, and changes to a new version only with one. */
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

/** The titles of the versions that are on the device with all their files, the oldest first. */
const versions = (page: Page) =>
  page.evaluate(async () => {
    const names = await caches.keys();
    const pages = await Promise.all(names.map((cacheName) => caches.match('./', { cacheName })));
    const texts = await Promise.all(pages.map((found) => found?.text()));
    return texts.flatMap((text) => /<title>([^<]*)/.exec(text ?? '')?.[1] ?? []);
  });

/** The service worker has all files, and the page gets them from it. */
async function waitUntilKept(page: Page): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller);
}

test('opens without a network at both addresses of its start page, and lets the user sign in', async ({
  page,
  context,
}) => {
  await signIn(page);
  await waitUntilKept(page);
  await context.setOffline(true);
  await page.goto('/index.html');
  await expect(page.locator('#preferenceSelections')).not.toBeEmpty();
  await openApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expectPage(page, 'home');
});

test('opens again where the web server leads from its root to the start page', async ({ page, server }) => {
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
      await waitUntilKept(page);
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

  /** Another build of the file, with its digest in the list of files. */
  async function change(file: string, old: string | RegExp, text: string): Promise<void> {
    const before = await read(file);
    const after = before.replace(old, text);
    await write(file, after);
    await write('serviceWorker.js', (await read('serviceWorker.js')).replace(digest(before), digest(after)));
  }

  /** The script with which the app begins. */
  const mainScript = async () => /src="\/([^"]+)"/.exec(await read('index.html'))?.[1] ?? '';

  const start = async (tab: Page) => {
    await tab.goto(server.url);
    await expect(tab.locator('#preferenceSelections')).not.toBeEmpty();
  };

  /** Since the last start. One that follows at once is no sign of a version that fails. */
  const letTimePass = (page: Page) =>
    page.evaluate(async () => {
      for (const version of await caches.keys()) {
        const cache = await caches.open(version);
        const note = await cache.match('./startsLeft');
        if (note) await cache.put('./startsLeft', new Response(await note.text()));
      }
    });

  /** Puts the files, as they stand in the folder, on the server under this title. */
  const release = (title: string) => change('index.html', /<title>[^<]*/, `<title>${title}`);

  async function chooseMode(page: Page, mode: 'Offline' | 'Online'): Promise<void> {
    await page.locator('#btnSetUp').click();
    await page.locator(`#setUp .btn${mode}`).click();
    await page.locator('#setUp .back').click();
    await expectPage(page, 'login');
  }

  test('is offered to whoever can sign in, where the server answers, and taken at once by others', async ({
    page,
    context,
  }) => {
    await start(page);
    await chooseCustomer(page);
    await enterFirst(page);
    await waitUntilKept(page);
    // All data are made anew.
    await change(await mainScript(), /"24\.12\.0"/g, '"24.12.1"');
    await release('Release 2');
    await start(page);
    await expect.poll(() => versions(page)).toHaveLength(2);

    // Somebody impatient, without a network.
    await context.setOffline(true);
    for (let count = 0; count < 5; count++) await page.goto(server.url, { waitUntil: 'commit' });
    await start(page);
    await expect(page).toHaveTitle('Trelvo');
    await context.setOffline(false);

    // The page of a guest network answers in the server's place.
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
    // In the basement by now.
    await context.setOffline(true);
    await dialog(page).getByRole('button', { name: 'Now' }).click();
    await expect(dialog(page)).toContainText('so the app stays as it is');
    await answer(page, 'OK');
    await enter(page);
    await expect(dialog(page)).toContainText('2034');
    await answer(page, 'OK');
    await expectPage(page, 'home');
    await expect(page).toHaveTitle('Trelvo');

    // Whoever waits goes from the first version to the newest in one step.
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

    // Its sign-in may be what fails, so it holds up nobody.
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

  test('is offered to whoever is refused with his own, as soon as it is there, also in off-line mode', async ({
    page,
  }) => {
    await start(page);
    await chooseCustomer(page);
    await enterFirst(page);
    await waitUntilKept(page);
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

  /** Has the browser look for a new version, and tells what has become of it. */
  const fetchVersion = (page: Page) =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      const worker = (await registration.update()).installing;
      while (worker?.state === 'installing') {
        await new Promise((resolve) => worker.addEventListener('statechange', resolve, { once: true }));
      }
      return worker?.state;
    });

  test('is kept only when every file is the one that was built', async ({ page }) => {
    await start(page);
    await waitUntilKept(page);
    const main = await mainScript();
    const oldPage = await read('index.html');
    await change(main, /$/, '\n// Release 2');
    await release('Release 2');
    const [newPage, newMain] = [await read('index.html'), await read(main)];

    // While files are missing, many a web server answers with its start page.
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

  test('comes from a web server for which all files are as old as the last ones', async ({ page }) => {
    // It tells the versions of a file by time and length, as most do.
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
      await waitUntilKept(page);
      await release('Ovlert');
      // Only the service worker has another length.
      await change('serviceWorker.js', /$/, ' ');
      expect(await fetchVersion(page)).toBe('installed');
    } finally {
      web.closeAllConnections();
      web.close();
    }
  });

  test('that fails at its start gives way to the next one', async ({ page }) => {
    await start(page);
    await chooseCustomer(page);
    await waitUntilKept(page);
    const main = await mainScript();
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
    await letTimePass(page);
    await start(page);
    await expect(page).toHaveTitle('Release 3');
    await expect(page.locator('#lblCustomer')).toHaveText('north');
    await expect.poll(() => versions(page)).toHaveLength(1);
  });
});
