import type { Page } from '@playwright/test';
import { answer, dialog, endApp, enter, expect, expectPage, signInWithData, test } from './fixtures.ts';
import { scan } from './handScanner.ts';
import { cartCount, openScanPage } from './scanPage.ts';

const header = (page: Page) => page.locator('#caseDetailList .caseBar');
const po = (page: Page) => page.locator('#txtCaseDetailListPO');

async function openCase(page: Page, caseId: number): Promise<void> {
  await page.locator('#btnCaseView').click();
  await page.locator(`[data-case="${caseId}"]`).click();
  await expect(header(page)).toContainText(String(caseId));
}

async function timeOut(page: Page): Promise<void> {
  await page.clock.runFor(31 * 60_000);
  await expect(dialog(page)).toContainText('1049');
  await answer(page, 'OK');
  await expectPage(page, 'login');
}

test.beforeEach(async ({ page }) => {
  test.slow();
  await page.clock.install();
  await signInWithData(page);
});

test('opens the case again after the next sign-in, with all unsaved entries', async ({ page, company }) => {
  await openCase(page, 2105);
  await page.locator('#caseDetailListUsage').click();
  await page.locator('#lnkUsageCart').click();
  // Until the units are loaded, the list only has a row without a button.
  const lines = page.locator('#ulUsageList li:has(button)');
  await expect(lines).not.toHaveCount(0);
  const count = await lines.count();
  const units = Number(await cartCount(page).textContent());
  await lines.first().getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'OK');
  await expect(lines).toHaveCount(count - 1);
  await page.locator('.page.current .btnBackToCase').click();
  await expectPage(page, 'caseDetailList');
  // The PO field still has the focus when the user is signed out.
  await po(page).fill('PO 77');
  await timeOut(page);

  await enter(page);
  await expectPage(page, 'caseDetailList');
  await expect(header(page)).toContainText('2105 *');
  await expect(po(page)).toHaveValue('PO 77');
  // The removal of the unit was saved before the sign-out, and sent at the next sign-in.
  const [sentUsage] = await company.requests('updateCaseUsageItemsV2');
  expect(sentUsage?.parameters.usageItems).toHaveLength(units - 1);
  await page.locator('#btnCaseDetailListBack').click();
  await expect(dialog(page)).toContainText(
    /Any changes will be lost.*Leaving the case does not undo them.*: removed/s,
  );
  await answer(page, 'Cancel');
  await page.locator('#caseDetailListUsage').click();
  await page.locator('#lnkUsageCart').click();
  await expect(lines).toHaveCount(count - 1);
  await page.locator('.page.current .btnBackToCase').click();
  await page.locator('#caseDetailListManufCaseIdName').click();
  await page.locator('#rb_MCID_Yes').check();
  await page.locator('#btnManufacturerCaseIdPopupOk').click();
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  const sentPO = async () => (await company.requests('updateCaseHeaderNewV2')).at(-1)?.parameters.po;
  await expect.poll(sentPO).toBe('PO 77');
});

test('restores a new case that was never saved', async ({ page }) => {
  await page.locator('#btnCaseView').click();
  await page.locator('#btnPostCase').click();
  await page.locator('#lbl_consignment').click();
  await expectPage(page, 'caseDetailList');
  await page.locator('#caseDetailListHospital').click();
  await page.locator('#caseDetailList_hospital input[type=radio]').first().click();
  await expectPage(page, 'caseDetailList');
  const hospital = await page.locator('#lblCaseDetailListHospital').textContent();
  await timeOut(page);
  await enter(page);
  await expectPage(page, 'caseDetailList');
  await expect(page.locator('#lblCaseDetailListHospital')).toHaveText(hospital ?? '');
});

test('shows the case number in a message about a save if the user has opened another case in the meantime', async ({
  page,
  company,
}) => {
  await openCase(page, 2101);
  await po(page).fill('PO 79');
  await company.reply({ service: 'updateCaseHeaderNewV2', delay: 8, status: 500 });
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect.poll(() => company.requests('updateCaseHeaderNewV2')).not.toHaveLength(0);
  await page.clock.runFor(60_000);
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await page.locator('[data-case="2103"]').click();
  await expect(dialog(page)).toContainText('Case #2101: ');
  await answer(page, 'OK');
});

test('removes the search text from the case list when the user is signed out', async ({ page }) => {
  await page.locator('#btnCaseView').click();
  await page.locator('#btnSearch').click();
  await page.locator('#txt_search').fill('Doe');
  await page.locator('#btnSearchFilter').click();
  await expect(page.locator('.searchInput')).toContainText('Doe');
  await timeOut(page);
  await expect(page.locator('body')).not.toContainText('Doe');
  await enter(page, 'rep8');
  await expect(page.locator('#home')).toHaveClass(/current/, { timeout: 60_000 });
  await page.locator('#btnCaseView').click();
  await expectPage(page, 'caseView');
  await expect(page.locator('.searchInput')).toHaveCount(0);
});

test('shows unsaved entries only to the user who has made them', async ({ page }) => {
  await openCase(page, 2104);
  await po(page).fill('PO 78');
  await timeOut(page);
  await enter(page, 'rep8');
  await expect(page.locator('#home')).toHaveClass(/current/, { timeout: 60_000 });
  await expect(page.locator('body')).not.toContainText('PO 78');
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  await enter(page);
  await expectPage(page, 'caseDetailList');
  await expect(po(page)).toHaveValue('PO 78');
});

test('restores a typed PO, and tells the user which signature was not accepted, if the phone has closed the app', async ({
  page,
}) => {
  await openCase(page, 2103);
  await po(page).fill('PO 80');
  await page.locator('#caseDetailListUsage').click();
  await page.locator('#lnkUsageCart').click();
  await page.locator('#lnkCaseDetailListUsageAccountSignature').click();
  await expectPage(page, 'signature');
  await page.locator('#signatureName').fill('R. Hartwell');
  await page.locator('#signatureCanvas').hover();
  await page.mouse.down();
  await page.mouse.move(120, 260, { steps: 5 });
  await page.mouse.up();
  await expect(page.locator('#btnSignatureAccept')).toBeEnabled();
  await endApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText('Case #2103: Account Signature R. Hartwell');
  await answer(page, 'OK');
  await expectPage(page, 'caseDetailList');
  await expect(po(page)).toHaveValue('PO 80');
});

test('shows a message once more after the next sign-in if the user was signed out before reading it', async ({
  page,
  company,
}) => {
  await openCase(page, 2101);
  await po(page).fill('PO 81');
  await company.reply({ service: 'updateCaseHeaderNewV2', status: 500, times: 2 });
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect(dialog(page)).toContainText('1081');
  await timeOut(page);
  await enter(page);
  await expect(dialog(page)).toContainText('Case #2101: ');
  await answer(page, 'OK');
  await expect(dialog(page)).toHaveCount(0);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  await enter(page);
  await expectPage(page, 'home');
  await expect(dialog(page)).toHaveCount(0);
});

test('after the next sign-in, tells the user which scan was refused, and asks them to check the list of used units', async ({
  page,
}) => {
  await openScanPage(page, 2103);
  await scan(page, '0100999999999993172901011077X');
  await expect(page.locator('.answer')).toBeVisible();
  const refused = (await page.locator('.answer').textContent()) ?? '';
  await timeOut(page);
  await enter(page);
  await expect(dialog(page)).toContainText('may be missing in the list');
  await expect(dialog(page)).toContainText(refused.split('\n')[0] ?? '');
  await expect(dialog(page)).not.toContainText('enter again');
  await answer(page, 'OK');
  await expectPage(page, 'caseDetailList');
});

test('tells the user which item they were still entering when the phone closed the app', async ({ page }) => {
  await openScanPage(page, 2103);
  await scan(page, 'VPK-F01');
  await page.locator('#txtUsageLotCode').pressSequentially('L7');
  await endApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText(/may be missing in the list.*2103: VPK-F01, L7/s);
});

const unfinished: Record<string, [enter: (page: Page) => Promise<unknown>, name: string]> = {
  'price of a used unit': [
    async (page) => {
      await page.locator('#caseDetailListPricing').click();
      await page.locator('#ulPricingUsageItemsList button').first().click();
      await page.locator('#lblPricingUsageUnitActualPrice').fill('555');
    },
    'Case #2105: Pricing, OPK-I04',
  ],
  'number in a popup': [
    async (page) => {
      await page.locator('#caseDetailListManufCaseIdName').click();
      await page.locator('#txt_externalCaseId').fill('EXT-7');
    },
    'Case #2105: Case Reference: EXT-7',
  ],
};

for (const [what, [enterIt, name]] of Object.entries(unfinished)) {
  test(`tells the user after the next sign-in which ${what} they have entered but not saved`, async ({
    page,
  }) => {
    await openCase(page, 2105);
    await enterIt(page);
    await timeOut(page);
    await enter(page);
    await expect(dialog(page)).toContainText(name);
    await answer(page, 'OK');
    await expectPage(page, 'caseDetailList');
  });
}
