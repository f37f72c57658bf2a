import { answer, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

test('missing POs are entered, and a photo is added to a case that the device lacks', async ({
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
  await page.getByRole('button', { name: 'Add Image to Case' }).click();
  await expectPage(page, 'caseDetailList_imaging');
  await page.locator('#btnCaseDetailListImagingBack').click();
  await expectPage(page, 'openPOReport');
  await expect(rows).toHaveCount(2);
  await page.locator('#btnOpenPOReportBack').click();
  await expectPage(page, 'home');
});
