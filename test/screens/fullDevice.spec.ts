import type { Page } from '@playwright/test';
import { answer, chooseCustomer, dialog, enter, enterFirst, expect, expectPage, test } from './fixtures.ts';

/** Limits how many bytes the app may store. Without a number, the browser's normal limit applies again. */
async function setRoom(page: Page, quotaSize?: number): Promise<void> {
  const { origin } = new URL(page.url());
  const browser = await page.context().newCDPSession(page);
  await browser.send('Storage.overrideQuotaForOrigin', { origin, ...(quotaSize && { quotaSize }) });
}

test('keeps unsent work if the device has no room to store a sign-in', async ({ page }) => {
  // Open the app as single modules, so that the test can import the module of a table.
  await page.goto(process.env.TRELVO_SOURCE_URL ?? '');
  await expect(page.locator('#preferenceSelections')).not.toBeEmpty();
  await chooseCustomer(page);
  await enterFirst(page);
  const usage = await page.evaluate(async () => {
    const { caseHeaders } = await import('../../src/database/case/caseHeaders.ts');
    await caseHeaders.insert(1007, { id: 1000, branchId: 1, noSave: '*' });
    return (await navigator.storage.estimate()).usage;
  });
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');

  await setRoom(page, usage);
  await enter(page);
  await expect(dialog(page)).toContainText('no room left');
  await answer(page, 'OK');
  await expect(page.locator('#mainBackground')).toBeHidden();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(page.locator('#lblCustomer')).toHaveText('north');

  await setRoom(page);
  await enter(page);
  await expectPage(page, 'home');
  const isMarked = await page.evaluate(async () => {
    const { caseHeaders } = await import('../../src/database/case/caseHeaders.ts');
    return caseHeaders.selectNoSaveUsage(1007, 1000);
  });
  expect(isMarked).toBe(true);
});
