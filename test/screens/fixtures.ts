/**
 * What every browser test needs: a sample company of its own as on its first day, the built app on a phone, and the
 * ways there that are no matter of the test. Import `test` and `expect` from here. `signInWithData` is the quick way to
 * the home page; `signIn` and the steps below it are for tests of the first sign-in itself.
 */
import { type Browser, test as base, expect, type Page } from '@playwright/test';
import type { Dayjs } from 'dayjs';
import type { RecordedRequest, ReplyOrder } from '../../devserver/devSwitches.ts';
import { type RunningCompany, serve } from '../../devserver/serve.ts';
import { type DeviceState, leaveApp, readDeviceState, writeDeviceState } from './deviceState.ts';

export { expect };

export interface CompanyControl {
  /** What the app has sent, in that order; of one service when it is named. */
  requests(service?: string): Promise<RecordedRequest[]>;
  /** How the next requests of a service are answered. */
  reply(order: ReplyOrder): Promise<void>;
  /** One of the switches that change what the company knows, such as "user" or "settings". */
  change(name: string, order: Record<string, unknown>): Promise<void>;
}

async function post(url: string, order: object = {}): Promise<void> {
  const response = await fetch(url, { method: 'POST', body: JSON.stringify(order) });
  if (!response.ok) throw new Error(`${url}: ${await response.text()}`);
}

/** The splash keeps nobody waiting. */
async function hideSplash(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const style = new CSSStyleSheet();
    style.replaceSync('#splash { display: none }');
    document.adoptedStyleSheets.push(style);
  });
}

export const test = base.extend<{ company: CompanyControl }, { server: RunningCompany }>({
  server: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern.
    async ({}, use) => {
      const server = await serve({ port: 0, root: process.env.TRELVO_PAGE ?? '' });
      await use(server);
      await server.close();
    },
    { scope: 'worker' },
  ],

  baseURL: ({ server }, use) => use(server.url),

  company: [
    async ({ server }, use) => {
      const address = `${server.url}/dev`;
      await post(`${address}/reset`);
      await use({
        async requests(service) {
          const all: RecordedRequest[] = await (await fetch(`${address}/requests`)).json();
          return service ? all.filter((request) => request.service === service) : all;
        },
        reply: (order) => post(`${address}/reply`, order),
        change: (name, order) => post(`${address}/${name}`, order),
      });
    },
    { auto: true },
  ],

  /** Whatever the page's own rules forbid it would be missing in the built app. */
  page: async ({ page }, use) => {
    const violations: string[] = [];
    page.on('console', (message) => {
      if (message.text().includes('Content Security Policy')) violations.push(message.text());
    });
    await hideSplash(page);
    await use(page);
    expect(violations).toEqual([]);
  },
});

/** The app as it opens. It shows the preferences as soon as it can be used. */
export async function openApp(page: Page): Promise<void> {
  await page.goto('/');
  await expect(page.locator('#preferenceSelections')).not.toBeEmpty();
}

export async function expectPage(page: Page, id: string): Promise<void> {
  await expect(page.locator('.page.current')).toHaveId(id);
  await expect(page.locator('.page.leaving')).toHaveCount(0);
}

export async function expectHomeAfterDownload(page: Page): Promise<void> {
  await expect(page.locator('#home')).toHaveClass(/current/, { timeout: 60_000 });
  await expectPage(page, 'home');
}

export async function chooseCustomer(page: Page, customer = 'north'): Promise<void> {
  await page.locator('#linkToCustomer').click();
  await page.locator('#txtCustomer').fill(customer);
  await page.locator('#btnCustomerSelect').click();
  await expectPage(page, 'login');
}

/** Enters the values on the sign-in page and taps Sign In. */
export async function enter(page: Page, userName = 'rep7', password = 'Secret12'): Promise<void> {
  await page.locator('#txtUserName').fill(userName);
  await page.locator('#txtPassword').fill(password);
  await page.locator('#btnSignIn').click();
}

/** The first sign-in of a user on a device, which asks for all lists. Here none comes, so that no test waits for it. */
export async function enterFirst(page: Page, userName?: string): Promise<void> {
  await post(new URL('/dev/reply', page.url()).href, { service: 'getDownloadCountsV4', status: 500 });
  await enter(page, userName);
  await expect(dialog(page)).toContainText('1141');
  await answer(page, 'OK');
  await page.locator('#backBtnSettings_localStorage_info').click();
  await expectPage(page, 'home');
}

/** From a new device to the home page. The device has the user, but no lists and no cases. */
export async function signIn(page: Page, userName?: string): Promise<void> {
  await openApp(page);
  await chooseCustomer(page);
  await enterFirst(page, userName);
}

/** From a new device to the home page, with everything that the server has now. */
export async function signInAndDownload(page: Page, userName?: string): Promise<void> {
  await openApp(page);
  await chooseCustomer(page);
  await enter(page, userName);
  await expectHomeAfterDownload(page);
}

/** The user's first sign-in, with its download. The company is one of its own: no test has changed it. */
async function prepareDevice(browser: Browser, userName: string, origin: string): Promise<DeviceState> {
  const company = await serve({ port: 0, root: process.env.TRELVO_PAGE ?? '', origin });
  const { userAgent = '', viewport = null } = base.info().project.use;
  const context = await browser.newContext({
    userAgent,
    viewport,
    baseURL: company.url,
    serviceWorkers: 'block',
    // The labels have the address of the company for which the device is made, not of the one that fills it.
    bypassCSP: true,
  });
  try {
    const page = await context.newPage();
    await hideSplash(page);
    await signInAndDownload(page, userName);
    await leaveApp(page);
    return await readDeviceState(page);
  } finally {
    await context.close();
    await company.close();
  }
}

/** By user. Made once in each worker. */
const devices = new Map<string, Promise<DeviceState>>();

/** To the home page of a user who works with the device every day: it has everything that the server has. */
export async function signInWithData(page: Page, userName = 'rep7'): Promise<void> {
  await leaveApp(page);
  const browser = page.context().browser();
  if (!browser) throw new Error('The page belongs to no browser that can be asked for a second device.');
  const device = devices.get(userName) ?? prepareDevice(browser, userName, new URL(page.url()).origin);
  devices.set(userName, device);
  await writeDeviceState(page, await device);
  await openApp(page);
  await enter(page, userName);
  await expectPage(page, 'home');
}

/** The message or question that lies on top. */
export const dialog = (page: Page) => page.getByRole('alertdialog').last();

export async function answer(page: Page, button: 'OK' | 'Cancel' | 'Yes' | 'No'): Promise<void> {
  await dialog(page).getByRole('button', { name: button, exact: true }).click();
}

/** Takes the network away from a user at work, until the app says so and leads to the sign-in page. */
export async function loseNetwork(page: Page): Promise<void> {
  await page.clock.install();
  await page.context().setOffline(true);
  await page.clock.runFor(5000);
  await expect(dialog(page)).toContainText('2097');
  await answer(page, 'OK');
  await expectPage(page, 'login');
}

/** In the calendar that is open, on the month of a day that has passed or is near. */
export async function chooseDay(page: Page, day: Dayjs): Promise<void> {
  const picker = page.locator('#dayPicker');
  const month = day.format('MMMM YYYY');
  if ((await picker.getByRole('heading').textContent()) !== month) {
    await picker.getByRole('button', { name: day.format('MMMM') }).click();
  }
  await picker.locator(`[value="${day.format('YYYY-MM-DD')}"]`).click();
}

/** Puts the app into the phone's background, or brings it back. */
export async function setHidden(page: Page, isHidden: boolean): Promise<void> {
  await page.evaluate(
    (state) => {
      Object.defineProperty(document, 'visibilityState', { configurable: true, get: () => state });
      document.dispatchEvent(new Event('visibilitychange'));
    },
    isHidden ? 'hidden' : 'visible',
  );
}

/** A phone ends only apps that nobody sees, and not in the moment of a touch. */
export async function endApp(page: Page): Promise<void> {
  await setHidden(page, true);
  await page.waitForTimeout(1000);
  await page.reload();
}

/** As a phone does, which tells the page alone how much it leaves: that height is given. */
export async function openKeyboard(page: Page): Promise<number> {
  const seen = 480;
  await page.evaluate((height) => {
    const view = window.visualViewport as VisualViewport;
    Object.defineProperty(view, 'height', { get: () => height });
    view.dispatchEvent(new Event('resize'));
  }, seen);
  return seen;
}
