import type { Page } from '@playwright/test';
import { dialog, expect, expectPage, loseNetwork, signInWithData, test } from './fixtures.ts';

const answer = (page: Page, button: string) =>
  dialog(page).getByRole('button', { name: button, exact: true }).click();

const header = (page: Page) => page.locator('#caseDetailList .caseBar');

async function openCase(page: Page, caseId: number): Promise<void> {
  await page.locator(`[data-case="${caseId}"]`).click();
  await expectPage(page, 'caseDetailList');
  await expect(header(page)).toContainText(String(caseId));
}

async function enterPO(page: Page, po: string): Promise<void> {
  await page.locator('#txtCaseDetailListPO').fill(po);
  await page.locator('#txtCaseDetailListPO').blur();
}

test.beforeEach(async ({ page }) => {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await expectPage(page, 'caseView');
});

test('sends a new status, PO and note, and then shows the note among the earlier notes', async ({
  page,
  company,
}) => {
  await openCase(page, 2104);
  await enterPO(page, 'PO 77');
  await page.locator('#caseDetailListNotes').click();
  await page.locator('#txtCaseDetailListNotes').fill('Bring the long stems');
  await page.locator('#btnCaseDetailListNotesBack').click();
  await page.locator('#caseDetailListStatus').click();
  await page.locator('#caseStatus1').click();
  await expectPage(page, 'caseDetailList');
  await expect(header(page)).toContainText('2104 *');

  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect(dialog(page)).toContainText('Do you want to exit the case?');
  await expect(page.locator('.toast')).toContainText('2104 updated successfully');
  const [sent] = await company.requests('updateCaseHeaderNewV2');
  expect(sent?.parameters).toMatchObject({
    caseID: '2104',
    caseStatusID: '1',
    po: 'PO 77',
    notes: 'Bring the long stems',
  });

  await answer(page, 'No');
  await expect(header(page)).not.toContainText('*');
  await page.locator('#caseDetailListNotes').click();
  await expect(page.locator('.pastNote').last()).toContainText('Bring the long stems');
  await expect(page.locator('#txtCaseDetailListNotes')).toHaveValue('');
});

test('cancels a case only if the user chooses a reason', async ({ page }) => {
  await openCase(page, 2104);
  const status = page.locator('#lblCaseDetailListStatus');
  const before = await status.textContent();
  const cancel = async () => {
    await page.locator('#caseDetailListStatus').click();
    await page.locator('#caseStatus9').click();
    await answer(page, 'Yes');
    await expectPage(page, 'caseDetailList_cancelCaseCodes');
  };
  await cancel();
  await page.locator('#btnCaseDetailListCancelCaseCodesBack').click();
  await expectPage(page, 'caseDetailList');
  expect([await status.textContent(), await header(page).textContent()]).toEqual([
    before,
    expect.not.stringContaining('*'),
  ]);
  await cancel();
  await page.locator('#ulCaseDetailListCancelCaseCodes input').first().click();
  await expect(status).toContainText('Cancel');
});

test('refuses the status "Consignment" for a case that requests kits, and names the kits', async ({
  page,
}) => {
  await openCase(page, 2103);
  await page.locator('#caseDetailListStatus').click();
  await page.locator('#caseStatus7').click();
  await expect(dialog(page)).toContainText('"Consignment":\nVelantra Revision Knee\n');
  await answer(page, 'OK');
  await expect(page.locator('#caseStatus1')).toBeChecked();
  await page.locator('#btnCaseDetailListStatusBack').click();
  await expect(header(page)).not.toContainText('*');
});

test('asks before the user leaves a changed case, and then discards the changes', async ({ page }) => {
  await openCase(page, 2101);
  const po = await page.locator('#txtCaseDetailListPO').inputValue();
  await enterPO(page, 'PO 78');
  await page.locator('#btnCaseDetailListBack').click();
  await expect(dialog(page)).toContainText('Any changes will be lost');
  await answer(page, 'Cancel');
  await expect(page.locator('#txtCaseDetailListPO')).toHaveValue('PO 78');
  await page.locator('#btnCaseDetailListBack').click();
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await openCase(page, 2101);
  await expect(page.locator('#txtCaseDetailListPO')).toHaveValue(po);
  await page.locator('#btnCaseDetailListBack').click();
  await expectPage(page, 'caseView');
});

test('stores a case that is saved without a network, and marks it as unsent', async ({ page, context }) => {
  await openCase(page, 2101);
  await context.setOffline(true);
  await enterPO(page, 'PO 79');
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect(dialog(page)).toContainText('1002');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await openCase(page, 2101);
  await expect(header(page)).toContainText('2101 *');
  await expect(page.locator('#txtCaseDetailListPO')).toHaveValue('PO 79');
});

test('closes all questions about deleted cases when the user is signed out', async ({ page, company }) => {
  const caseIds = [2101, 2103];
  await company.reply({ service: 'updateCaseHeaderNewV2', status: 500, times: caseIds.length });
  for (const caseId of caseIds) {
    await openCase(page, caseId);
    await enterPO(page, 'PO 81');
    await page.locator('#btnCaseDetailListSaveCaseView').click();
    await expect(dialog(page)).toContainText('1081');
    await answer(page, 'OK');
    await expectPage(page, 'caseView');
  }
  for (const caseId of caseIds) await company.change('dropCase', { caseId });
  await page.locator('#btnRefreshCaseView').click();
  await expect(dialog(page)).toContainText('has deleted case 2101');
  await loseNetwork(page);
  await expect(dialog(page)).toHaveCount(0);
});

test('closes a case if sending takes longer than a minute, and lets the user open and change it at once', async ({
  page,
  company,
}) => {
  await openCase(page, 2101);
  await enterPO(page, 'PO 80');
  await company.reply({ service: 'updateCaseHeaderNewV2', delay: 8 });
  await page.clock.install();
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect.poll(() => company.requests('updateCaseHeaderNewV2')).toHaveLength(1);
  await expect(page.locator('#caseDetailList_save_background')).toBeVisible();
  await page.clock.runFor(60_000);
  await expect(dialog(page)).toContainText('Case #2101 is stored on this device and is still being sent');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await page.locator('[data-case="2101"]').click();
  await expectPage(page, 'caseDetailList');
  await expect(header(page)).toContainText('2101 *');
  // Opening the case stops the sending, but the user needs no message about this.
  await expect(dialog(page)).toHaveCount(0);
  await page.clock.resume();
  await enterPO(page, 'PO 81');
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect(page.locator('.toast')).toContainText('2101 updated successfully');
  const sent = await company.requests('updateCaseHeaderNewV2');
  expect(sent.map(({ parameters }) => parameters.po)).toEqual(['PO 80', 'PO 81']);
});
