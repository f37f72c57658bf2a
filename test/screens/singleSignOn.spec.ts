/** Tests users who sign on at a page of their company, which opens in another window. */
import type { BrowserContext, Page } from '@playwright/test';
import {
  answer,
  type CompanyControl,
  chooseCustomer,
  dialog,
  expect,
  expectHomeAfterDownload,
  expectPage,
  openApp,
  test,
} from './fixtures.ts';

/** The only address from which the app accepts the result of a sign-on. The sample company answers there. */
const provider = 'http://127.0.0.1:4041';
const signOnPage = `${provider}/signOn?customer=summit`;

// The route belongs to the context and not to one page, so it also covers the windows that the app
// opens. It fetches the same path and query from the test server, while the browser still sees the
// provider's address as the origin of the page.
test.beforeEach(async ({ context, company, baseURL }) => {
  await context.route(`${provider}/**`, async (route) => {
    const { pathname, search } = new URL(route.request().url());
    await route.fulfill({ response: await route.fetch({ url: `${baseURL}${pathname}${search}` }) });
  });
  // Each start of the app may ask again, hence the high count. Tests that need another answer
  // first set this one to zero times.
  await company.reply({
    service: 'checkCustomerSSO',
    times: 100,
    body: { SSOEnabled: true, ssoLoginURL: signOnPage, base64String: null },
  });
});

/**
 * The hidden password field shows that the app has learned that this customer signs on elsewhere.
 * Without this wait, a tap on Sign In could come too early.
 */
async function openSummit(page: Page): Promise<void> {
  await openApp(page);
  await chooseCustomer(page, 'summit');
  await expect(page.locator('#txtPassword')).toBeHidden();
}

/**
 * Starts to wait before the click, because the window could open before a later wait begins. The
 * caller gets the window as it opens, with no user chosen yet.
 */
async function openSignOnPage(page: Page, context: BrowserContext): Promise<Page> {
  const [opened] = await Promise.all([
    context.waitForEvent('page'),
    page.getByRole('button', { name: 'Sign In' }).click(),
  ]);
  return opened;
}

async function signOn(page: Page, context: BrowserContext): Promise<void> {
  await (await openSignOnPage(page, context)).getByRole('link', { name: 'rep7' }).click();
  await expectHomeAfterDownload(page);
}

const countLogins = async (company: CompanyControl) => (await company.requests('loginSAML')).length;

test('lets the user in without the sign-on page until the sign-on ends, also without a network', async ({
  page,
  context,
  company,
}) => {
  // Turn on the rules for passwords, which must not apply to a sign-on page.
  await company.change('settings', { useStrongPassword: true });
  await openSummit(page);
  await signOn(page, context);
  // The sign-on window has to close by itself, which leaves the app as the only page.
  await expect.poll(() => context.pages().length).toBe(1);

  // The app signs the user in by itself after a start.
  await openApp(page);
  await expectPage(page, 'home');

  // From here the test moves the time of the page by hand, so hours pass at once and the timers of
  // the app still fire.
  await page.clock.install();
  await context.setOffline(true);
  await page.clock.runFor(5000);
  await expect(dialog(page)).toContainText('2097');
  await answer(page, 'OK');
  const button = page.getByRole('button', { name: 'Sign In' });
  await button.click();
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expectPage(page, 'home');

  // Two hours are enough to end the sign-on, even while the app stays open. Sign In then no longer
  // leads to the home page as it did above, and without a network it opens no window either.
  await page.clock.runFor(2 * 3_600_000);
  await expectPage(page, 'login');
  await answer(page, 'OK');
  await button.click();
  await expect(dialog(page)).toContainText('2102');
  expect(context.pages()).toHaveLength(1);
});

const minute = 60_000;
const day = 24 * 60 * minute;

/** Starts the app again after the clock of the device has changed by this time. */
async function restartWithClock(page: Page, change: number): Promise<void> {
  // Reads the time inside the page, so changes add up over several calls. Setting the system time
  // fires no timers, so the app meets the new time when it starts. A change of 0 is a plain
  // restart.
  await page.clock.setSystemTime(await page.evaluate((time) => Date.now() + time, change));
  await openApp(page);
}

test('does not extend an expired sign-on if the clock of the phone is set back', async ({
  page,
  context,
}) => {
  await page.clock.install();
  await openSummit(page);
  await signOn(page, context);
  // A small correction by the network does not end the sign-on.
  await restartWithClock(page, -minute);
  await expectPage(page, 'home');

  // The clock was set back 1 minute, runs on 90 and then goes back 60, so it shows about 29
  // minutes after the sign-on although some 90 have passed. The app must stay on the login page
  // all the same.
  await page.clock.runFor(90 * minute);
  await expectPage(page, 'login');
  await answer(page, 'OK');
  await restartWithClock(page, -60 * minute);
  // A detour through the set-up page and its offline button must not bring the ended sign-on back.
  await page.locator('#btnSetUp').click();
  await page.locator('#setUp .btnOffline').click();
  await page.locator('#setUp .back').click();
  await expectPage(page, 'login');
  // Otherwise the sign-on page would sign the user on again without a tap.
  await context.clearCookies();
  const opened = await openSignOnPage(page, context);
  await expect(opened.getByRole('link', { name: 'rep7' })).toBeVisible();
  await expectPage(page, 'login');
  await opened.close();
  await context.setOffline(true);
  await page.getByRole('button', { name: 'Sign In' }).click();
  await expect(dialog(page)).toContainText('2102');
});

test('asks for only one more sign-on after the clock of the phone was a year ahead', async ({
  page,
  context,
}) => {
  await page.clock.install();
  await openSummit(page);
  await restartWithClock(page, 365 * day);
  await signOn(page, context);
  await restartWithClock(page, -365 * day);
  // This needs the Sign In button, so the app has not let the user in with a sign-on dated a year
  // ahead. No name is tapped, because the sign-on page still remembers the user.
  await openSignOnPage(page, context);
  await expectPage(page, 'home');
  // The restart without a change shows that the new sign-on has taken the place of the one from
  // the future.
  await restartWithClock(page, 0);
  await expectPage(page, 'home');
});

test('signs nobody in if the sign-on window is closed, sends nothing or shows another site', async ({
  page,
  context,
  company,
}) => {
  await openSummit(page);
  await (await openSignOnPage(page, context)).close();
  const silent = await openSignOnPage(page, context);
  const second = await openSignOnPage(page, context);
  // A second tap on Sign In closes the window of the first, so at most one sign-on window stays
  // open.
  await expect.poll(() => silent.isClosed()).toBe(true);

  // Any window can send a message like that of the sign-on page, also a site to which the sign-on page links.
  const elsewhere = 'http://elsewhere.example/';
  await context.route(elsewhere, (route) => route.fulfill({ contentType: 'text/html', body: 'Free gifts' }));
  await second.evaluate((address) => location.assign(address), elsewhere);
  await second.waitForURL(elsewhere);
  // The app gets the same message twice, once from its own window, which has no opener, and once
  // from the other site through window.opener. The content looks like a real result, so only the
  // sender can tell them apart.
  for (const sender of [page, second]) {
    await sender.evaluate(() => {
      const type = 'http://schemas.xmlsoap.org/ws/2005/05/identity/claims/name';
      (window.opener ?? window).postMessage({ Attributes: { [type]: ['rep7@x.example'] } }, '*');
    });
  }
  await page.locator('#linkToCustomer').click();
  await expectPage(page, 'customerSelect');
  // Leaving the login page for the choice of customer closes the waiting window too.
  await expect.poll(() => second.isClosed()).toBe(true);
  await page.locator('#customerSelect .back').click();
  await expectPage(page, 'login');
  expect(await countLogins(company)).toBe(0);
});

test('asks a refused user to sign on again, but lets the user in if the server does not answer', async ({
  page,
  context,
  company,
}) => {
  await openSummit(page);
  await signOn(page, context);
  await company.reply({ service: 'loginSAML', times: 6, body: null });
  await openApp(page);
  await expect(dialog(page)).toContainText('2104');
  await answer(page, 'OK');
  await page.locator('#btnSetUp').click();
  await expectPage(page, 'setUp');
  // Counted after the refusal. The later check for one more login shows that the way back to the
  // login page sent none, and that the new sign-on sent exactly one.
  const before = await countLogins(company);
  await page.locator('#setUp .back').click();
  await expectPage(page, 'login');
  // The sign-on page remembers the user, and signs them on without a question.
  await openSignOnPage(page, context);
  await expectHomeAfterDownload(page);
  expect(await countLogins(company)).toBe(before + 1);

  // Here the connection drops, which is no refusal. After Cancel, Sign In leads to the home page
  // on the strength of the earlier sign-on, without another window.
  await company.reply({ service: 'loginSAML', times: 6, drop: true });
  await openApp(page);
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'Cancel');
  await page.getByRole('button', { name: 'Sign In' }).click();
  await expectPage(page, 'home');
  expect(context.pages()).toHaveLength(1);
});

test('neither opens the sign-on page nor signs anybody in by itself after Log out', async ({
  page,
  context,
  company,
}) => {
  await openSummit(page);
  await signOn(page, context);
  const [signedOut] = await Promise.all([
    context.waitForEvent('page'),
    page.getByRole('button', { name: 'Log out' }).click(),
  ]);
  await expect(signedOut).toHaveTitle('Signed out');
  await expectPage(page, 'login');
  const before = await countLogins(company);
  // Waits until the window has closed before the second count, so a login set off by its closing
  // has a chance to show up.
  await expect.poll(() => context.pages().length).toBe(1);
  expect(await countLogins(company)).toBe(before);
});

test('signs the user out of the sign-on page before the next sign-on if Log out had no network', async ({
  page,
  context,
  company,
}) => {
  await openSummit(page);
  await signOn(page, context);
  // Without a network the sign-on page cannot be told of the Log out and would still remember the
  // user.
  await context.setOffline(true);
  await page.getByRole('button', { name: 'Log out' }).click();
  await expectPage(page, 'login');
  await company.reply({ service: 'checkCustomerSSO', times: 0 });
  // A guest network answers instead of the server.
  await company.reply({ service: 'checkCustomerSSO', text: '<html>Welcome</html>' });
  await context.setOffline(false);
  await openApp(page);
  // The web page from the guest network is no valid answer, so the field stays hidden because of
  // what the app learned before.
  await expect(page.locator('#txtPassword')).toBeHidden();

  // The first tap only signs the user out at the sign-on page. The second gets the question for a
  // name, which shows that the page has forgotten the user.
  await expect((await openSignOnPage(page, context)).getByRole('heading')).toHaveText('Signed out');
  await expect(dialog(page)).toContainText('tap Sign In again');
  await answer(page, 'OK');
  await expect((await openSignOnPage(page, context)).getByRole('heading')).toHaveText('Who are you?');
});

test('removes the password field as soon as the server, and no longer a guest network, answers', async ({
  page,
  company,
}) => {
  await company.reply({ service: 'checkCustomerSSO', times: 0 });
  await company.reply({ service: 'checkCustomerSSO', text: '<html>Welcome</html>' });
  await openApp(page);
  await chooseCustomer(page, 'summit');
  // Unlike in the test above, the app has no earlier answer for this customer, so it shows the
  // field. No step of the user lies between the two checks, so the app must ask the server again
  // by itself.
  await expect(page.locator('#txtPassword')).toBeVisible();
  await expect(page.locator('#txtPassword')).toBeHidden();
});

test('tells the user to allow pop-ups if the browser blocks the sign-on page', async ({ page }) => {
  // Must come before the app is opened, as the script runs at the start of each page load.
  // Browsers return null from window.open when they block a pop-up.
  await page.addInitScript(() => (window.open = () => null));
  await openSummit(page);
  await page.getByRole('button', { name: 'Sign In' }).click();
  await expect(dialog(page)).toContainText('Allow pop-ups');
});
