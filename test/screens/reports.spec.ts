import dayjs from 'dayjs';
import {
  answer,
  chooseDay,
  dialog,
  expect,
  expectPage,
  openKeyboard,
  signInWithData,
  test,
} from './fixtures.ts';

test('saves missing POs, and lets the user add a photo to a case that is not on the device', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnOpenPO').click();
  await expectPage(page, 'openPOReport');
  const rows = page.locator('#caseViewPOReportList .case');
  await expect(rows).toHaveCount(3);
  const field = page.getByRole('textbox', { name: 'PO Number' });
  const save = page.getByRole('button', { name: 'Save' });
  await rows.first().click();
  await field.fill('"');
  await expect(save).toBeDisabled();

  await company.reply({ service: 'updateCasePO', drop: true });
  await field.fill('"A-1"');
  await save.click();
  await expect(dialog(page)).toContainText('Case #2105 PO Entry Failed.');
  await answer(page, 'OK');
  await expect(field).toHaveValue('A-1');
  await save.click();
  await expect(dialog(page)).toContainText('Case #2105 PO Saved.');
  await answer(page, 'OK');
  await expect(rows).toHaveCount(2);

  await rows.last().click();
  const visible = await openKeyboard(page);
  await field.pressSequentially('B-2');
  const { y = visible, height = 0 } = (await save.boundingBox()) ?? {};
  expect(y + height).toBeLessThanOrEqual(visible);
  // The "Done" key leaves the field, which closes the keyboard.
  await field.press('Enter');
  await expect(field).not.toBeFocused();
  await page.getByRole('button', { name: 'Add Image to Case' }).click();
  await expectPage(page, 'caseDetailList_imaging');
  await page.locator('#btnCaseDetailListImagingBack').click();
  await expectPage(page, 'openPOReport');
  await expect(rows).toHaveCount(2);
  await expect(field).toHaveValue('B-2');
  await page.locator('#btnOpenPOReportBack').click();
  await expect(dialog(page)).toContainText('Any changes will be lost');
  await answer(page, 'Cancel');
  await expect(field).toHaveValue('B-2');
  await page.locator('#btnOpenPOReportBack').click();
  await answer(page, 'OK');
  await expectPage(page, 'home');
  await page.locator('#btnOpenPO').click();
  await expect(rows).toHaveCount(2);
  await expect(field).toHaveCount(0);
});

test('shows the missing POs of other days only after the user has agreed to discard a typed PO', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnOpenPO').click();
  const rows = page.locator('#caseViewPOReportList .case');
  await expect(rows).toHaveCount(3);
  await rows.first().click();
  const field = page.getByRole('textbox', { name: 'PO Number' });
  await field.fill('A-1');
  const start = page.locator('#dateRangeOpenReport_start');
  const former = await start.textContent();
  const today = dayjs();
  await start.click();
  await chooseDay(page, today);
  await answer(page, 'Cancel');
  await expect(start).toHaveText(former ?? '');
  await expect(field).toHaveValue('A-1');
  await start.click();
  await chooseDay(page, today);
  await answer(page, 'OK');
  // Only one surgery of today lacks its PO.
  await expect(rows).toHaveCount(1);
  const requests = await company.requests('getCasePOReport');
  expect(requests.at(-1)?.parameters.startDate).toBe(today.format('YYYY||MM||DD'));
});

test('lets the user enter a PO again if the server is slow, and still reports the late answer', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnOpenPO').click();
  const rows = page.locator('#caseViewPOReportList .case');
  await rows.first().click();
  await company.reply({ service: 'updateCasePO', delay: 3 });
  await page.clock.install();
  await page.getByRole('textbox', { name: 'PO Number' }).fill('A-1');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.clock.runFor(40_000);
  await expect(dialog(page)).toContainText('Case #2105 PO Entry Failed.');
  await answer(page, 'OK');
  await expect(page.getByRole('textbox', { name: 'PO Number' })).toHaveValue('A-1');
  await expect(dialog(page)).toContainText('Case #2105 PO Saved.');
  await expect(rows).toHaveCount(2);
});

test('keeps the shape of the sales chart when the phone is turned, and says why there is no chart', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnSalesReport').click();
  await expectPage(page, 'salesReport');
  const picture = page.getByRole('img', { name: 'Sales Report' });
  await expect(picture).toBeVisible();
  const measure = () =>
    picture.evaluate((image: HTMLImageElement) => {
      const { width, height } = image.getBoundingClientRect();
      const isWhole = height <= (image.closest('.content')?.clientHeight ?? 0);
      return { isWhole, stretch: width / height / (image.naturalWidth / image.naturalHeight) };
    });
  for (const [width, height] of [
    [390, 844],
    [844, 390],
  ] as const) {
    await page.setViewportSize({ width, height });
    await expect.poll(measure).toEqual({ isWhole: true, stretch: expect.closeTo(1, 2) });
  }

  // Only another month removes the chart, and the first month may be the current one.
  for (const month of ['January', 'February']) {
    await page.locator('#dateRangeSalesReport').click();
    await page.locator('#monthPicker').getByRole('button', { name: month }).click();
    await expect(page.locator('#dateRangeSalesReport')).toContainText(month);
  }
  await expect(picture).toHaveCount(0);
  const view = page.locator('#btnOpenSalesReportView');
  await company.reply({ service: 'getSalesReport', body: '' });
  await view.click();
  await expect(page.locator('#salesReportView')).toHaveText('Nothing found to display');
  await company.reply({ service: 'getSalesReport', drop: true });
  await view.click();
  await expect(dialog(page)).toContainText('2094');
  await answer(page, 'OK');
  await company.reply({ service: 'getSalesReport', body: { error: true, message: 'Closed' } });
  await view.click();
  await expect(dialog(page)).toContainText('Closed');
});

test('opens the notes of a release as a PDF file', async ({ page }) => {
  await signInWithData(page);
  await page.locator('#btnReleaseNotes').click();
  await expect(page.locator('#lbl_currentVersion')).toContainText('23.10.0');
  await expect(page.locator('#ul_mobile_version button')).toHaveText(['24.12.0', '23.10.0', '23.4.0']);
  const started = page.waitForEvent('download');
  await page.locator('#ul_trelvo_version button').first().click();
  expect((await started).suggestedFilename()).toBe('Trelvo Version-24.2.0.pdf');
});

test('disables the reports of POs and sales for a technical representative', async ({ page }) => {
  await signInWithData(page, 'tech4');
  await expect(page.locator('#btnOpenPO')).toBeDisabled();
  await expect(page.locator('#btnSalesReport')).toBeDisabled();
  await expect(page.locator('#btnReleaseNotes')).toBeEnabled();
});
