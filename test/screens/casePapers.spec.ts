import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { answer, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

/** A case that was shipped today, with a large kit and three shipments. */
const shipped = 2101;

const photoFile = {
  name: 'knee.jpg',
  mimeType: 'image/jpeg',
  buffer: readFileSync(new URL('../../devserver/pictures/knee.jpg', import.meta.url)),
};

async function choosePhoto(page: Page, file = photoFile): Promise<void> {
  await page.locator('#btnAddImg').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.locator('#btnAddImgLibrary').click(),
  ]);
  await chooser.setFiles(file);
}

async function openCase(page: Page): Promise<void> {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await page.locator(`[data-case="${shipped}"]`).click();
  await expectPage(page, 'caseDetailList');
}

test('keeps a photo that could not be sent, and lets the user send, rotate and delete it', async ({
  page,
  company,
}) => {
  await openCase(page);
  await page.locator('#lnkCaseDetailListImaging').click();
  await expectPage(page, 'caseDetailList_imaging');
  const thumbnails = page.locator('.photos img');
  await company.reply({ service: 'updatePhoto', drop: true });
  await choosePhoto(page);
  await expect(dialog(page)).toContainText('No connection. The next Case Sync sends the photo.');
  await expect(dialog(page)).toContainText('1006');
  await answer(page, 'OK');

  await page.locator('.photos').getByText('Not sent').click();
  await page.locator('#btnSendImg').click();
  await expect(dialog(page)).toContainText('Upload photo successful.');
  await answer(page, 'OK');
  // The photo now has an id from the server.
  await expect(page.locator('.photos [dataid] img')).toHaveCount(1);
  await expect(thumbnails).toHaveCount(1);

  await thumbnails.click();
  const picture = page.locator('.viewerStage img');
  const { width = 0, height = 0 } = (await picture.boundingBox()) ?? {};
  await page.getByRole('button', { name: 'Rotate right' }).click();
  const turned = await picture.boundingBox();
  expect((turned?.width ?? 0) / (turned?.height ?? 1)).toBeCloseTo(height / width, 1);

  await page.locator('#btnDeleteImg').click();
  await expect(dialog(page)).toContainText('2070');
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('1040');
  await answer(page, 'OK');
  await expect(thumbnails).toHaveCount(0);
});

test('does not show a photo in another case that the user has opened during the upload', async ({
  page,
  company,
}) => {
  await openCase(page);
  await page.locator('#lnkCaseDetailListImaging').click();
  await expectPage(page, 'caseDetailList_imaging');
  await company.reply({ service: 'updatePhoto', delay: 5 });
  await choosePhoto(page);
  await expect.poll(() => company.requests('updatePhoto')).toHaveLength(1);
  // A new photo is shown at once, before it is sent.
  await expect(page.locator('.photos').getByText('Not sent')).toBeVisible();
  await page.locator('#btnCaseDetailListImagingBack').click();
  await page.locator('#btnCaseDetailListBack').click();
  await page.locator('[data-case="2105"]').click();
  await page.locator('#lnkCaseDetailListImaging').click();
  const thumbnails = page.locator('.photos img');
  await expect(thumbnails).toHaveCount(1);
  await expect(dialog(page)).toContainText('Case #2101: Upload photo successful.');
  await answer(page, 'OK');

  // If the server refuses to delete a photo, the photo is shown again.
  await company.reply({ service: 'postDeletePhoto', status: 500 });
  await thumbnails.click();
  await page.locator('#btnDeleteImg').click();
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('2071');
  await expect(thumbnails).toHaveCount(1);
});

test('shows each photo as soon as it is downloaded, and tells the user if the server sends no list', async ({
  page,
  company,
}) => {
  await openCase(page);
  const imaging = page.locator('#lnkCaseDetailListImaging');
  const tiles = page.locator('.photos li');
  const back = page.locator('#btnCaseDetailListImagingBack');
  await company.reply({ service: 'getCasePhotoList', text: '<html>Welcome to our guest network</html>' });
  await imaging.click();
  await expect(dialog(page)).toContainText('1021');
  await answer(page, 'OK');
  for (const count of [1, 2]) {
    await choosePhoto(page);
    await answer(page, 'OK');
    await expect(tiles).toHaveCount(count);
  }
  // The photos of another case replace the photos on the device, so the app has to download the first ones again.
  await back.click();
  await page.locator('#btnCaseDetailListBack').click();
  await page.locator('[data-case="2105"]').click();
  await imaging.click();
  await expect(tiles.locator('img')).toHaveCount(1);
  await back.click();
  await page.locator('#btnCaseDetailListBack').click();
  await page.locator(`[data-case="${shipped}"]`).click();
  await company.reply({ service: 'getCasePhotoData', times: 2, delay: 2 });
  await imaging.click();
  await expect(tiles).toHaveCount(2);
  await expect(tiles.locator('img')).toHaveCount(1);
  await expect(tiles.locator('img')).toHaveCount(2);
});

test('creates a form for the company and the e-mail addresses that the user has chosen', async ({
  page,
  company,
}) => {
  await company.change('settings', { businessUnitIOEnabled: true });
  await openCase(page);
  await page.locator('#btnPDFSalesOrderForm').click();
  const next = page.locator('#btnNextPDF');
  await expect(next).toBeDisabled();
  await page.locator('#addCompany_open fieldset input').nth(1).check();
  await page.locator('#branchContactEmails').click();
  const emails = page.locator('#multipleEmailSelect input');
  const count = await emails.count();
  await emails.first().uncheck();
  await page.locator('#btnEmailDone').click();
  const [download] = await Promise.all([page.waitForEvent('download'), next.click()]);
  expect(download.suggestedFilename()).toBe(`CaseNo-${shipped}-SalesOrderForm.pdf`);
  const [sent] = await company.requests('getCasePDF');
  const { companyIds, email } = sent?.parameters ?? {};
  expect(companyIds).toMatch(/^\d+$/);
  expect(String(email).split('; ').filter(Boolean)).toHaveLength(count - 1);
});

test('refuses to create a form for a case with unsaved changes', async ({ page, company }) => {
  await openCase(page);
  await page.locator('#txtCaseDetailListPO').fill('PO 80');
  await page.locator('#btnPDFSurgeryEntryForm').click();
  await expect(dialog(page)).toContainText('2066');
  expect(await company.requests('getCasePDFSEF')).toEqual([]);
});

test('shows the items of a large kit page by page, and a message for a cancelled shipment', async ({
  page,
}) => {
  await openCase(page);
  await page.locator('#caseDetailListAssignedKits').click();
  await page.locator('#ulCaseDetailListAssignedKits button').first().click();
  await expectPage(page, 'caseDetailList_assignedKits_detail');
  const items = page.locator('#ulCaseDetailListAssignedKitsDetail li');
  await expect(items).toHaveCount(50);
  const first = await items.first().textContent();
  await page.locator('#pullUpAssignedKitsDetail').click();
  await expect(items.first()).not.toHaveText(first ?? '');
  await page.locator('#btnCaseDetailListAssignedKitsDetailBack').click();
  await page.locator('#btnCaseDetailListAssignedKitsBack').click();

  await page.locator('#caseDetailListTracking').click();
  const shipments = page.locator('#ulCaseDetailListTracking button');
  await expect(shipments).toHaveCount(3);
  await shipments.filter({ hasText: 'Canceled' }).click();
  await expect(page.locator('.toast')).toContainText('No tracking information available.');
});
