/**
 * Prepares the browser tests: each test has a sample company with the original data, and the built app on a phone.
 * Import `test` and `expect` from here. Begin with `signInWithData`, which is fastest. Use `signIn`, or its single
 * steps, only to test the first sign-in itself.
 */
import { type Browser, test as base, expect, type Page } from '@playwright/test';
import type { Dayjs } from 'dayjs';
import type { RecordedRequest, ReplyOrder } from '../../devserver/devSwitches.ts';
import { type RunningCompany, serve } from '../../devserver/serve.ts';
import { type DeviceState, leaveApp, readDeviceState, writeDeviceState } from './deviceState.ts';

export { expect };

export interface CompanyControl {
  /** Returns the requests that the app has sent, the oldest first. */
  requests(service?: string): Promise<RecordedRequest[]>;
  /** Sets how the company answers the next requests to one service. */
  reply(order: ReplyOrder): Promise<void>;
  /** Changes the company's data. `name` is a switch from `devserver/devSwitches.ts`, such as "user". */
  change(name: string, order: Record<string, unknown>): Promise<void>;
}

async function post(url: string, order: object = {}): Promise<void> {
  const response = await fetch(url, { method: 'POST', body: JSON.stringify(order) });
  if (!response.ok) throw new Error(`${url}: ${await response.text()}`);
}

/** Hides the splash, so that no test has to wait for its end. */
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

  /** Fails the test if the page loads or runs anything that its Content Security Policy forbids. */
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

/** Opens the app, and waits until the sign-in page can be used. */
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

/** Fills in the sign-in page and taps Sign In. */
export async function enter(page: Page, userName = 'rep7', password = 'Secret12'): Promise<void> {
  await page.locator('#txtUserName').fill(userName);
  await page.locator('#txtPassword').fill(password);
  await page.locator('#btnSignIn').click();
}

/**
 * Signs in a user for the first time on a device. The server refuses the lists, so that the test does not wait for the
 * download.
 */
export async function enterFirst(page: Page, userName?: string): Promise<void> {
  await post(new URL('/dev/reply', page.url()).href, { service: 'getDownloadCountsV4', status: 500 });
  await enter(page, userName);
  await expect(dialog(page)).toContainText('1141');
  await answer(page, 'OK');
  await page.locator('#backBtnSettings_localStorage_info').click();
  await expectPage(page, 'home');
}

/** Signs a user in on a new device, which then has no lists and no cases. */
export async function signIn(page: Page, userName?: string): Promise<void> {
  await openApp(page);
  await chooseCustomer(page);
  await enterFirst(page, userName);
}

/** Signs a user in on a new device, and waits until all lists and cases are downloaded. */
export async function signInAndDownload(page: Page, userName?: string): Promise<void> {
  await openApp(page);
  await chooseCustomer(page);
  await enter(page, userName);
  await expectHomeAfterDownload(page);
}

/**
 * Returns the data of a device with all lists and cases. Uses a new sample company, because the test may have changed
 * its own. `origin`: the address of the test's company.
 */
async function prepareDevice(browser: Browser, userName: string, origin: string): Promise<DeviceState> {
  const company = await serve({ port: 0, root: process.env.TRELVO_PAGE ?? '', origin });
  const { userAgent = '', viewport = null } = base.info().project.use;
  const context = await browser.newContext({
    userAgent,
    viewport,
    baseURL: company.url,
    serviceWorkers: 'block',
    // The Content Security Policy would forbid the page to load labels from `origin`.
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

/** The data of a device for each user name. Each worker prepares them once. */
const devices = new Map<string, Promise<DeviceState>>();

/** Signs a user in on a device that already has all lists and cases of the server. */
export async function signInWithData(page: Page, userName = 'rep7'): Promise<void> {
  await leaveApp(page);
  const browser = page.context().browser();
  if (!browser) throw new Error('The page belongs to no browser in which a second device can be opened.');
  const device = devices.get(userName) ?? prepareDevice(browser, userName, new URL(page.url()).origin);
  devices.set(userName, device);
  await writeDeviceState(page, await device);
  await openApp(page);
  await enter(page, userName);
  await expectPage(page, 'home');
}

/** The topmost message or question. */
export const dialog = (page: Page) => page.getByRole('alertdialog').last();

export async function answer(page: Page, button: 'OK' | 'Cancel' | 'Yes' | 'No'): Promise<void> {
  await dialog(page).getByRole('button', { name: button, exact: true }).click();
}

/** Cuts the network, and waits until the app has reported this and shows the sign-in page. */
export async function loseNetwork(page: Page): Promise<void> {
  await page.clock.install();
  await page.context().setOffline(true);
  await page.clock.runFor(5000);
  await expect(dialog(page)).toContainText('2097');
  await answer(page, 'OK');
  await expectPage(page, 'login');
}

/** Taps a day in the open calendar, in the month that is shown, or the month before or after it. */
export async function chooseDay(page: Page, day: Dayjs): Promise<void> {
  const picker = page.locator('#dayPicker');
  const month = day.format('MMMM YYYY');
  if ((await picker.getByRole('heading').textContent()) !== month) {
    await picker.getByRole('button', { name: day.format('MMMM') }).click();
  }
  await picker.locator(`[value="${day.format('YYYY-MM-DD')}"]`).click();
}

/** Simulates that the user leaves the app (`isHidden`), or returns to it. */
export async function setHidden(page: Page, isHidden: boolean): Promise<void> {
  await page.evaluate(
    (state) => {
      Object.defineProperty(document, 'visibilityState', { configurable: true, get: () => state });
      document.dispatchEvent(new Event('visibilitychange'));
    },
    isHidden ? 'hidden' : 'visible',
  );
}

/** Simulates that the phone closes the app, which happens only some time after the user has left the app. */
export async function endApp(page: Page): Promise<void> {
  await setHidden(page, true);
  await page.waitForTimeout(1000);
  await page.reload();
}

/** Simulates the phone's keyboard. Returns the height above the keyboard, in pixels. */
export async function openKeyboard(page: Page): Promise<number> {
  const visible = 480;
  await page.evaluate((height) => {
    const view = window.visualViewport as VisualViewport;
    Object.defineProperty(view, 'height', { get: () => height });
    view.dispatchEvent(new Event('resize'));
  }, visible);
  return visible;
}
