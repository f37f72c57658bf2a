import { expect, expectPage, signInAndDownload, test } from './fixtures.ts';

test('still shows prices and missing kits to a user who may change neither prices nor surgery dates', async ({
  page,
  company,
}) => {
  const body = [5, 15].map((id) => ({ id, name: 'Surgery Date, Price' }));
  await company.reply({ service: 'getUserPermissionsV4', body });
  // The surgery is at 11:00 today, and the app only checks kits for surgeries that have not begun.
  await page.clock.install({ time: new Date().setHours(7, 0, 0, 0) });
  await signInAndDownload(page);

  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2103"]').click();
  await company.reply({ service: 'checkKitsATPService', body: [{ productSystemId: 412, promised: 0 }] });
  await page.locator('#btnAvailability').click();
  const popup = page.locator('#availabilityModalContent');
  await expect(popup).toContainText('Talvia Acetabular Cup');
  await expect(popup.locator('#inputSurgeryDateTime button').first()).toBeDisabled();
  await popup.locator('#inputSurgeryDateTime button').last().click();
  await page.locator('dialog .picker button[value="16:30"]').click();
  // The app does not offer to look for another time, because the server could also change the day.
  await expect(popup.getByRole('radio')).toHaveCount(1);
  await expect(popup.locator('#radioPostCase')).toBeChecked();
  await page.locator('#btnCancelAvailability').click();
  await page.locator('#caseDetailList .back').click();

  await page.locator('[data-case="2105"]').click();
  await expect(page.locator('#caseDetailList .caseBar')).toContainText('2105');
  await page.locator('#caseDetailListPricing').click();
  await page.locator('#btnPriceUpdate').click();
  await expectPage(page, 'caseDetailList_PriceUpdate');
  await expect(page.locator('.lbl_sellingPrice').first()).toBeVisible();
  await expect(page.locator('#btnUpdatePriceNow')).toBeVisible();
  await expect(page.locator('#zeroAll, .lbl_setToZero')).toHaveCount(0);
});
