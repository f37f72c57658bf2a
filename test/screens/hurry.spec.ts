import type { Locator, Page } from '@playwright/test';
import { dialog, expect, expectPage, signIn, test } from './fixtures.ts';

/** Sends the second click of a double click, so that the test does not depend on the speed of the machine. */
async function tapAgain(page: Page, control: Locator): Promise<void> {
  await control.hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
}

test('ignores the second tap of a double tap if the first tap has opened a page or a question', async ({
  page,
}) => {
  await signIn(page);
  await page.locator('#btnSettings').click();
  await expectPage(page, 'settings');
  await tapAgain(page, page.locator('#backBtnSettings'));
  await expectPage(page, 'settings');

  await page.locator('#lnkSettingsResetEverythingThenReboot').click();
  await tapAgain(page, dialog(page).getByRole('button', { name: 'OK' }));
  await expect(dialog(page)).toContainText('2000');
  // Enter closes the question, but deletes nothing.
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expectPage(page, 'settings');
});

test('ignores taps only in the first moment after a page or a question has appeared', async ({ page }) => {
  await signIn(page);
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const back = page.locator('#backBtnSettings');
  await page.locator('#btnSettings').tap();
  await back.tap();
  await expectPage(page, 'settings');

  await page.clock.runFor(400);
  await page.locator('#lnkSettingsResetEverythingThenReboot').tap();
  await dialog(page).getByRole('button', { name: 'Cancel' }).tap();
  await expect(dialog(page)).toContainText('2000');

  await page.clock.runFor(400);
  await dialog(page).getByRole('button', { name: 'Cancel' }).tap();
  await back.tap();
  await expectPage(page, 'settings');

  await page.clock.runFor(400);
  await page.locator('#btnSetUp_Setting').tap();
  await page.clock.runFor(400);
  const parallel = page.locator('#parallelDownloadCheck');
  const isOn = await parallel.isChecked();
  await parallel.tap();
  await expect(parallel).toBeChecked({ checked: !isOn });
  await parallel.tap();
  await expect(parallel).toBeChecked({ checked: isOn });
});

test('shows one message if the network is lost several times, and closes an open question', async ({
  page,
  context,
}) => {
  await page.clock.install();
  await signIn(page);
  await page.locator('#btnSettings').click();
  await page.locator('#lnkSettingsResetEverythingThenReboot').click();
  await expect(dialog(page)).toContainText('2000');
  for (let loss = 0; loss < 3; loss++) {
    await context.setOffline(true);
    await page.clock.runFor(5000);
    await expect(dialog(page)).toContainText('2097');
    await context.setOffline(false);
  }
  await expect(page.getByRole('alertdialog')).toHaveCount(1);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(page.locator('#login')).toBeFocused();
});
