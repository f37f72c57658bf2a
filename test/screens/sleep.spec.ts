/** Tests how the app continues its work after the phone was in a pocket. */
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

/**
 * Taps a button that sends a request to this service. Before the answer arrives, hides the app and cuts its connection
 * for 1.5 seconds.
 */
async function sleepAfterTap(
  button: Locator,
  page: Page,
  company: CompanyControl,
  service: string,
): Promise<void> {
  const earlier = (await company.requests(service)).length;
  await company.reply({ service, delay: 1, drop: 'after' });
  await button.click();
  await expect.poll(async () => (await company.requests(service)).length).toBe(earlier + 1);
  await setHidden(page, true);
  await page.context().setOffline(true);
  await page.waitForTimeout(1500);
  await setHidden(page, false);
  await page.context().setOffline(false);
}

test('continues an interrupted Case Sync when the user returns to the app', async ({ page, company }) => {
  await signInWithData(page);
  await company.change('touchCase', { caseId: 2101 });
  await sleepAfterTap(page.locator('#btnManualSync'), page, company, 'getCaseService');
  await expectPage(page, 'home');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(await company.requests('getCaseService')).toHaveLength(2);
});

test('continues an interrupted save when the user returns to the app', async ({ page, company }) => {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2101"]').click();
  await expectPage(page, 'caseDetailList');
  await page.locator('#txtCaseDetailListPO').fill('A-77');
  await page.locator('#txtCaseDetailListPO').blur();
  const save = page.getByRole('button', { name: 'Save', exact: true });
  await sleepAfterTap(save, page, company, 'updateCaseHeaderNewV2');
  await expect(dialog(page)).toContainText('Do you want to exit the case?');
  await expect(page.locator('.caseNumber.unsaved')).toHaveCount(0);
  expect((await company.requests('updateCaseHeaderNewV2')).length).toBe(2);
});

test('continues an interrupted sign-in when the user returns to the app', async ({ page, company }) => {
  await signInWithData(page);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  await page.locator('#txtPassword').fill('Secret12');
  await sleepAfterTap(page.locator('#btnSignIn'), page, company, 'login');
  await expectPage(page, 'home');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('continues an interrupted download of labels when the user returns to the app', async ({ page }) => {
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

test('does not repeat an interrupted request if the user was signed out in the meantime', async ({
  page,
  company,
}) => {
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

test('shows a notification as long as the hidden app waits for an answer', async ({ page, company }) => {
  // The browser of the tests cannot show notifications.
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
