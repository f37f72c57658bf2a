import type { Page } from '@playwright/test';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { answer, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

const caseId = 2105;

async function openPricing(page: Page): Promise<void> {
  await page.locator('#btnCaseView').click();
  await page.locator(`[data-case="${caseId}"]`).click();
  await page.locator('#caseDetailListPricing').click();
}

async function useCaseNumber(page: Page): Promise<void> {
  await page.locator('#caseDetailListManufCaseIdName').click();
  await page.locator('#rb_MCID_Yes').check();
  await page.locator('#btnManufacturerCaseIdPopupOk').click();
}

test.beforeEach(async ({ page }) => {
  test.slow();
  await signInWithData(page);
});

test('accepts a price with a decimal comma, asks for a reason, and sends both with the case', async ({
  page,
  company,
}) => {
  await openPricing(page);
  await page.locator('#ulPricingUsageItemsList button', { hasText: 'Quantity: 3' }).click();
  const second = page.locator('#lblPricingUsageUnitActualPrice1');
  await second.fill('0100888123456');
  await second.blur();
  await expect(second).toHaveValue('210.50');
  await second.fill('7,25');
  await page.locator('#btnPricingDetail').click();
  await expect(dialog(page)).toContainText('Item 2 of 3');
  await answer(page, 'OK');
  await page.locator('#btnCaseDetailListPricingDetailPriceException1').click();
  await page.locator('#pricingItemDiscrepancyCode').getByText('Trial product').click();
  await page.locator('#btnPricingDetail').click();
  await expectPage(page, 'caseDetailList_pricing');
  await expect(page.locator('#ulPricingUsageItemsList')).toContainText('$ 7.25');
  await page.locator('#txtPricingFreight').fill('2,5');
  await expect(page.locator('#lblPricingTotal')).toHaveText('$ 6,433.75');

  await page.locator('#backBtnCaseDetailList_pricing').click();
  await useCaseNumber(page);
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect(page.locator('.toast', { hasText: 'updated successfully' })).toBeVisible();
  const [request] = await company.requests('updateCaseUsageItemsV2');
  const lines = request?.parameters.usageItems as readonly string[];
  const prices = lines.map((line) => line.split('||').slice(7, 9));
  expect(prices).toContainEqual(['7.25', '814']);
  const [header] = await company.requests('updateCaseHeaderNewV2');
  expect(header?.parameters.freight).toBe('2.5');
});

test('sends the prices of a contract, and then does not let the user change them', async ({
  page,
  company,
}) => {
  await openPricing(page);
  await page.locator('#btnPriceUpdate').click();
  await expectPage(page, 'caseDetailList_PriceUpdate');
  await page.locator('#btnUpdatePriceNow').click();
  await page.locator('#type1Yes').check();
  await page.locator('#btnGetPriceUpdatePopupNext').click();
  // Back at the questions, the answers are still selected.
  await page.locator('#btnGetPriceUpdateMultipleContractPopupCancel').click();
  await expect(page.locator('#type1Yes')).toBeChecked();
  await page.locator('#btnGetPriceUpdatePopupNext').click();
  await page.getByText('Capped construct').click();
  await page.locator('#btnGetPriceUpdateMultipleContractPopupNext').click();
  await expect(page.locator('#select_price_update_input_400004')).toBeChecked();
  const [lookup] = await company.requests('getCappedContractPricing');
  expect(lookup?.parameters).toMatchObject({ contractId: '1102', isRevisionEnabled: '0', isCapEnabled: '1' });

  // The app still offers the contract price after the user has chosen another price.
  await page.locator('#total_select_price_default_400004').click();
  await expect(page.locator('#total_select_price_update_400004')).toHaveText('$ 168.40');
  await page.locator('#btnPriceUpdateSave').click();
  await expect(dialog(page)).toContainText('Discrepancy Code Required.');
  await answer(page, 'OK');
  await page.locator('#total_select_price_update_400004').click();
  await page.locator('#btnPriceUpdateSave').click();
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('2068');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');

  await page.locator(`[data-case="${caseId}"]`).click();
  await page.locator('#caseDetailListPricing').click();
  await expectPage(page, 'caseDetailList_PriceUpdate');
  await expect(page.locator('.priceRow').first()).toContainText('$ 2,312.00');
  await expect(page.locator('.page.current .bottom')).toHaveCount(0);
});

test('does not cover the buttons of the next page with a message of the page before', async ({ page }) => {
  await page.locator('#btnCaseView').click();
  await page.locator(`[data-case="${caseId}"]`).click();
  await page.locator('#txtCaseDetailListPO').fill('PO 7');
  await page.locator('#caseDetailListPricing').click();
  await page.locator('#btnPriceUpdate').click();
  await expectPage(page, 'caseDetailList_PriceUpdate');
  const [toast, button] = [page.locator('.toast'), page.locator('#btnPriceUpdateSave')];
  const [above, below] = [await toast.boundingBox(), await button.boundingBox()];
  expect((above?.y ?? 0) + (above?.height ?? 0)).toBeLessThanOrEqual(below?.y ?? 0);
});

test('shows a unit that somebody else has added before it locks the prices', async ({ page, server }) => {
  await openPricing(page);
  await page.locator('#btnPriceUpdate').click();
  await page.locator('#total_select_price_zero_400001').click();
  await page.locator('#priceLookupDiscrepancyCode_400001').click();
  await page.locator('#priceLookupDiscrepancyCode').getByText('Trial product').click();
  const onServer = server.company.sample.cases.get(caseId) as SurgicalCase;
  const [like] = onServer.usage as [SurgicalCase['usage'][0]];
  onServer.usage = [...onServer.usage, { ...like, id: 499_999, lotCode: 'THEIRS' }];
  await page.locator('#btnPriceUpdateSave').click();
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('somebody else has changed the usage');
  await answer(page, 'OK');
  await expect(page.locator('.priceRow', { hasText: 'THEIRS' })).toBeVisible();
  await expect(page.locator('#select_price_zero_input_400001')).toBeChecked();
  await expect(page.locator('#priceLookupDiscrepancyCodeValue_400001')).toHaveText('Trial product');
  expect(onServer.usageStatus).toBe(1);
  await page.locator('#btnPriceUpdateSave').click();
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('2068');
});
