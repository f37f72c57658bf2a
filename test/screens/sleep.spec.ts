/** What happens to work when the phone goes into a pocket: its app is hidden, then stopped, and loses its connections. */
import type { Locator, Page } from '@playwright/test';
import {
  type CompanyControl,
  dialog,
  expect,
  expectPage,
  setHidden,
  signInWithData,
  test,
} from './fixtures.ts';

/** The tap sends a request of that service, which arrives. Before the answer has come, the phone sleeps. */
async function sleepAfter(
  tapped: Locator,
  page: Page,
  company: CompanyControl,
  service: string,
): Promise<void> {
  const earlier = (await company.requests(service)).length;
  await company.reply({ service, delay: 1, drop: 'after' });
  await tapped.click();
  await expect.poll(async () => (await company.requests(service)).length).toBe(earlier + 1);
  await setHidden(page, true);
  await page.context().setOffline(true);
  await page.waitForTimeout(1500);
  await setHidden(page, false);
  await page.context().setOffline(false);
}

test('a Case Sync that the phone has broken off goes on when the user is back', async ({ page, company }) => {
  await signInWithData(page);
  await company.change('touchCase', { caseId: 2101 });
  await sleepAfter(page.locator('#btnManualSync'), page, company, 'getCaseService');
  await expectPage(page, 'home');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(await company.requests('getCaseService')).toHaveLength(2);
});

test('a save that the phone has broken off goes on when the user is back', async ({ page, company }) => {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2101"]').click();
  await expectPage(page, 'caseDetailList');
  await page.locator('#txtCaseDetailListPO').fill('A-77');
  await page.locator('#txtCaseDetailListPO').blur();
  const save = page.getByRole('button', { name: 'Save', exact: true });
  await sleepAfter(save, page, company, 'updateCaseHeaderNewV2');
  await expect(dialog(page)).toContainText('Do you want to exit the case?');
  await expect(page.locator('.caseNumber.unsaved')).toHaveCount(0);
  expect((await company.requests('updateCaseHeaderNewV2')).length).toBe(2);
});

test('a sign-in that the phone has broken off goes on when the user is back', async ({ page, company }) => {
  await signInWithData(page);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  await page.locator('#txtPassword').fill('Secret12');
  await sleepAfter(page.locator('#btnSignIn'), page, company, 'login');
  await expectPage(page, 'home');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('labels that the phone has broken off are fetched when the user is back', async ({ page }) => {
  await signInWithData(page);
  await page.locator('#btnSettings').click();
  let asked = 0;
  await page.route('**/*.properties', async (route) => {
    asked++;
    if (asked > 1) return route.continue();
    await setHidden(page, true);
    await route.abort();
    await setHidden(page, false);
  });
  await page.locator('#btn_reset_lang').click();
  await expectPage(page, 'home');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(asked).toBeGreaterThan(1);
});

test('nothing goes on for a user who was signed out meanwhile', async ({ page, company }) => {
  await page.clock.install();
  await signInWithData(page);
  await page.locator('#btnOpenPO').click();
  await expectPage(page, 'openPOReport');
  const view = page.getByRole('button', { name: 'View' });
  await company.reply({ service: 'getCasePOReport', drop: true, delay: 1 });
  await view.click();
  await setHidden(page, true);
  await page.clock.fastForward(31 * 60_000);
  await setHidden(page, false);
  await page.clock.runFor(5000);
  await expectPage(page, 'login');
  expect(await company.requests('getCasePOReport')).toHaveLength(2);
});

test('while requests run in a hidden app a notification shows, which goes with the last one', async ({
  page,
  company,
}) => {
  // The browser of the tests has none to give.
  await page.addInitScript(() => {
    const shown: Partial<Notification>[] = [];
    const registration = {
      getNotifications: async () => [...shown],
      async showNotification(_title: string, { body }: NotificationOptions) {
        shown.push({ body: body ?? '', close: () => void shown.splice(0) });
      },
    };
    Object.assign(window, { shown });
    Object.defineProperty(Notification, 'permission', { get: () => 'granted' });
    Object.defineProperty(navigator, 'serviceWorker', {
      value: { getRegistration: async () => registration, register: async () => registration },
    });
  });
  await signInWithData(page);
  const shown = () =>
    page.evaluate(() => (window as unknown as { shown: Notification[] }).shown.map(({ body }) => body));
  await company.reply({ service: 'getSalesReport', delay: 4 });
  await page.locator('#btnSalesReport').click();
  await expectPage(page, 'salesReport');
  await setHidden(page, true);
  await expect.poll(shown).toEqual(['Trying to finish pending task.']);
  await expect.poll(shown).toEqual([]);
});
