/** Photos, forms, kits and shipments of a case. */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { answer, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

/** Shipped today, with a large kit and three shipments. */
const shipped = 2101;

/**
 * The picture is read once, when the module loads, and handed over as a buffer, so a missing
 * picture stops every test here, not just the photo test.
 */
const photoFile = {
  name: 'knee.jpg',
  mimeType: 'image/jpeg',
  buffer: readFileSync(new URL('../../devserver/pictures/knee.jpg', import.meta.url)),
};

/**
 * Needs the imaging page to be open. It returns once the file is handed to the chooser, not when
 * the upload ends, so the caller has to wait for the dialog that follows.
 */
async function choosePhoto(page: Page, file = photoFile): Promise<void> {
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/01.png'});
  await page.locator('#btnAddImg').click();
  // The wait for the chooser starts before the click. The other way round, the event could fire
  // before anything listens for it.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.locator('#btnAddImgLibrary').click(),
  ]);
  await chooser.setFiles(file);
}

test.beforeEach(async ({ page }) => {
  await signInWithData(page);
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/02.png'});
  await page.locator('#btnCaseView').click();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/03.png'});
  await page.locator(`[data-case="${shipped}"]`).click();
  await expectPage(page, 'caseDetailList');
});

test('a photo that could not be sent is sent later, looked at and deleted', async ({ page, company }) => {
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/04.png'});
  await page.locator('#lnkCaseDetailListImaging').click();
  await expectPage(page, 'caseDetailList_imaging');
  const thumbnails = page.locator('.photos img');
  // Must come before the photo is chosen, because choosing it already starts the upload that is to
  // fail.
  await company.reply({ service: 'updatePhoto', drop: true });
  await choosePhoto(page);
  await expect(dialog(page)).toContainText('1006');
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/05.png'});
  await answer(page, 'OK');

  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/06.png'});
  // No further dropped reply is set up, so this second attempt, made from the entry kept in the
  // list, is expected to get through.
  await page.locator('.photos').getByText('Not sent').click();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/07.png'});
  await page.locator('#btnSendImg').click();
  await expect(dialog(page)).toContainText('Upload photo successful.');
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/08.png'});
  await answer(page, 'OK');
  // Together the two counts show that the sent photo took the place of the unsent entry: nothing
  // is left waiting, and there is one picture, not two.
  await expect(page.locator('.notSent')).toHaveCount(0);
  await expect(thumbnails).toHaveCount(1);

  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/09.png'});
  await thumbnails.click();
  const picture = page.locator('.viewerStage img');
  // Without a box both values are 0, and 0 / 0 is NaN, so the comparison below fails instead of
  // passing by accident.
  const { width = 0, height = 0 } = (await picture.boundingBox()) ?? {};
  await page.getByRole('button', { name: 'Rotate right' }).click();
  const turned = await picture.boundingBox();
  // A quarter turn swaps the sides. A picture of 400 by 300 has height / width = 0.75, and once
  // turned, its width / height must be 0.75 too. Comparing ratios allows the viewer to scale the
  // picture; one digit of precision accepts a difference below 0.05.
  expect((turned?.width ?? 0) / (turned?.height ?? 1)).toBeCloseTo(height / width, 1);

  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/10.png'});
  await page.locator('#btnDeleteImg').click();
  // Deleting shows two dialogs in turn. The second appears only after the first is answered, so
  // each is checked by its number before its OK.
  await expect(dialog(page)).toContainText('2070');
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/11.png'});
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('1040');
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/12.png'});
  await answer(page, 'OK');
  await expect(thumbnails).toHaveCount(0);
});

test('the user chooses whose form it is, and who gets it', async ({ page, company }) => {
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/13.png'});
  await page.locator('#btnPDFSalesOrderForm').click();
  const next = page.locator('#btnNextPDF');
  await expect(next).toBeDisabled();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/14.png'});
  await page.locator('#addCompany_open fieldset input').nth(1).check();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/15.png'});
  await page.locator('#branchContactEmails').click();
  const emails = page.locator('#multipleEmailSelect input');
  // Counts all boxes, checked or not, before one is cleared. The check of the sent addresses
  // relies on this total.
  const count = await emails.count();
  await emails.first().uncheck();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/16.png'});
  await page.locator('#btnEmailDone').click();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/17.png'});
  // The click waits until the button is enabled, which it was not before a company was chosen. The
  // download is awaited from before the click so that it cannot be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), next.click()]);
  expect(download.suggestedFilename()).toBe(`CaseNo-${shipped}-SalesOrderForm.pdf`);
  const [sent] = await company.requests('getCasePDF');
  const { companyIds, email } = sent?.parameters ?? {};
  // Digits alone, with no separator, mean that exactly one company was sent. If no request was
  // recorded, the value is undefined and the test fails here.
  expect(companyIds).toMatch(/^\d+$/);
  // Empty pieces are dropped, so a trailing separator does not count: with three boxes, "a; b; "
  // gives two addresses, which is 3 - 1.
  expect(String(email).split('; ').filter(Boolean)).toHaveLength(count - 1);
});

test('a case with changes has no form before it is saved', async ({ page, company }) => {
  // The new text is left unsaved on purpose; this is what makes the form button answer with a
  // dialog.
  await page.locator('#txtCaseDetailListPO').fill('PO 80');
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/18.png'});
  await page.locator('#btnPDFSurgeryEntryForm').click();
  await expect(dialog(page)).toContainText('2066');
  // Looked up only after the dialog is there, when the app has already reacted to the click.
  expect(await company.requests('getCasePDFSEF')).toEqual([]);
});

test('a large kit is read page by page, and a shipment called back leads nowhere', async ({ page }) => {
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/19.png'});
  await page.locator('#caseDetailListAssignedKits').click();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/20.png'});
  await page.locator('#ulCaseDetailListAssignedKits button').first().click();
  await expectPage(page, 'caseDetailList_assignedKits_detail');
  const items = page.locator('#ulCaseDetailListAssignedKitsDetail li');
  await expect(items).toHaveCount(50);
  // Kept for comparison: the next page replaces the items instead of adding to them, so the first
  // item must change.
  const first = await items.first().textContent();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/21.png'});
  await page.locator('#pullUpAssignedKitsDetail').click();
  await expect(items.first()).not.toHaveText(first ?? '');
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/22.png'});
  // Two steps back, from the kit to the list of kits and then to the case, where the tracking link
  // is.
  await page.locator('#btnCaseDetailListAssignedKitsDetailBack').click();
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/23.png'});
  await page.locator('#btnCaseDetailListAssignedKitsBack').click();

  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/24.png'});
  await page.locator('#caseDetailListTracking').click();
  const shipments = page.locator('#ulCaseDetailListTracking button');
  await expect(shipments).toHaveCount(3);
  await page.waitForTimeout(300); await page.screenshot({path:'/tmp/papers/25.png'});
  // The click needs a single match, so just one of the three shipments may be marked as canceled.
  await shipments.filter({ hasText: 'Canceled' }).click();
  await expect(page.locator('.toast')).toContainText('No tracking information available.');
});
