/** Opens the page on which used units are scanned. The home page must be open before. */
import type { Page } from '@playwright/test';
import { expect, expectPage } from './fixtures.ts';

export async function openUsage(page: Page, caseId: number): Promise<void> {
  await page.locator('#btnCaseView').click();
  await page.locator(`[data-case="${caseId}"]`).click();
  await page.locator('#caseDetailListUsage').click();
  await expectPage(page, 'caseDetailList_usage');
}

export async function openScanPage(page: Page, caseId = 2102): Promise<void> {
  await openUsage(page, caseId);
  await page.locator('#lnkUsageAddItems').click();
  await expect(page.locator('#lblshipToLocation')).not.toBeEmpty();
  await page.locator('#btnAddItems').click();
  await expectPage(page, 'caseDetailList_usage_addItems');
}

export const cartCount = (page: Page) => page.locator('.page.current .usageCartCount');
