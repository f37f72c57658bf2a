/** What stands in a field belongs to one case, unit, warehouse or report, however it came there and was left. */
import type { Locator, Page } from '@playwright/test';
import { answer, type CompanyControl, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';
import { barcode, scan } from './handScanner.ts';
import { openUsage } from './scanPage.ts';

const fields = (page: Page) =>
  page
    .locator('.page.current')
    .locator('input:not([type=radio], [type=checkbox]), textarea')
    .filter({ visible: true });

async function paste(field: Locator, text: string): Promise<void> {
  await field.focus();
  await field.evaluate((element, pasted) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', pasted);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    if (element.dispatchEvent(event)) document.execCommand('insertText', false, pasted);
  }, text);
}

/** As a phone does that knows the user's answers. */
const fillIn = (field: Locator, text: string) =>
  field.evaluate((element, known) => {
    (element as HTMLInputElement).value = known;
    element.dispatchEvent(new Event('change', { bubbles: true }));
  }, text);

const ways = [
  (field: Locator, text: string) => field.fill(text),
  // The filter takes the stroke away.
  (field: Locator, text: string) => paste(field, `/${text}`),
  fillIn,
];

/** Enters a mark of its own into each field of the page, each time in another way, and gives the marks. */
async function mark(page: Page, first: number): Promise<string[]> {
  const marks: string[] = [];
  for (const [place, field] of (await fields(page).all()).entries()) {
    if (!(await field.isEnabled())) continue;
    const isNumber = ['numeric', 'decimal'].includes((await field.getAttribute('inputmode')) ?? '');
    const text = isNumber ? `${first + place}` : `MARK${first + place}`;
    await ways[(first + place) % ways.length]?.(field, text);
    marks.push(text);
  }
  return marks;
}

const valuesOf = (page: Page) =>
  fields(page).evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));

async function expectNoTrace(page: Page, marks: readonly string[]): Promise<void> {
  await expect(page.locator('.page.current')).not.toContainText('MARK');
  const values = await valuesOf(page);
  expect(values.length).toBeGreaterThan(0);
  for (const value of values) expect(marks).not.toContain(value.replace(/\.00$/, ''));
}

const sent = async (company: CompanyControl) => JSON.stringify(await company.requests());

test.beforeEach(async ({ page }) => {
  test.slow();
  await signInWithData(page);
});

/** The pages of a case on which something is typed, each with the row that leads to it and the way back. */
const casePages = [
  ['caseDetailListNotes', 'btnCaseDetailListNotesBack'],
  ['caseDetailListCaseIdenifier', 'btnCaseIdentifierBack'],
  ['caseDetailListPricing', 'backBtnCaseDetailList_pricing'],
] as const;

test('nothing of a case reaches the next one', async ({ page, company }) => {
  const open = async (caseId: number) => {
    await page.locator(`[data-case="${caseId}"]`).click();
    await expect(page.locator('#caseDetailList .caseBar')).toContainText(String(caseId));
  };
  // The case's own page has fields too, and stays until the other one is ready.
  const openPage = async (row: string) => {
    await page.locator(`#${row}`).click();
    await expect(page.locator('.page.current')).not.toHaveId('caseDetailList');
    await expect(fields(page)).not.toHaveCount(0);
  };
  await page.locator('#btnCaseView').click();
  const marks: string[] = [];
  for (const round of [0, 1, 2]) {
    await open(2104);
    for (const [place, [row, back]] of casePages.entries()) {
      await openPage(row);
      const entered = await mark(page, 700 + 20 * place + round);
      marks.push(...entered);
      await page.locator(`#${back}`).click();
      await expectPage(page, 'caseDetailList');
      await openPage(row);
      // The case itself has them.
      const values = (await valuesOf(page)).map((value) => value.replace(/\.00$/, ''));
      expect(values).toEqual(entered);
      await page.locator(`#${back}`).click();
      await expectPage(page, 'caseDetailList');
    }
    marks.push(...(await mark(page, 790 + round)));
    await page.locator('#btnCaseDetailListBack').click();
    await expect(dialog(page)).toContainText('Any changes will be lost');
    await answer(page, 'OK');
    await expectPage(page, 'caseView');

    await open(2105);
    await expectNoTrace(page, marks);
    for (const [row, back] of casePages) {
      await openPage(row);
      await expectNoTrace(page, marks);
      await page.locator(`#${back}`).click();
      await expectPage(page, 'caseDetailList');
    }
    await expect(page.locator('#caseDetailList .caseBar')).not.toContainText('*');
    await page.locator('#btnCaseDetailListBack').click();
    await expectPage(page, 'caseView');
  }
  expect(await sent(company)).not.toContain('MARK');
});

test('nothing of a unit reaches the next one', async ({ page }) => {
  await openUsage(page, 2105);
  await page.locator('#lnkUsageCart').click();
  const tagged = page.locator('#ulUsageList li').first();
  const untagged = page.locator('#ulUsageList li', { hasText: 'L77' }).first();
  const open = async (line: Locator) => {
    await line.getByRole('button', { name: 'Description' }).click();
    await expectPage(page, 'caseDetailList_usage_addItems_catalog');
  };
  for (const round of [0, 1, 2]) {
    await open(untagged);
    const marks = await mark(page, 700 + round);
    await page.locator('#lnkUsageNotes').click();
    await expectPage(page, 'caseDetailList_usage_addItems_catalog_notes');
    marks.push(...(await mark(page, 710 + round)));
    await page.locator('#btnBackUsageNotes').click();
    await expect(page.locator('#lblUsageNotes')).toContainText(marks.at(-1) ?? '');
    await page.locator('#btnBackAddItem').click();
    await open(tagged);
    await expectNoTrace(page, marks);
    await page.locator('#lnkUsageNotes').click();
    await expectNoTrace(page, marks);
    await page.locator('#btnBackUsageNotes').click();
    await page.locator('#btnBackAddItem').click();
  }
});

test('nothing of a warehouse reaches the next one', async ({ page }) => {
  await page.locator('#btnInventoryCount').click();
  const openNotes = async (place: number) => {
    await page.locator('#inventoryCountWarehouse .row').nth(place).click();
    await expectPage(page, 'inventoryCountWarehouse_newEntry');
    // Notes go with units.
    await scan(page, barcode(place));
    await expect(page.locator('.page.current .total output')).not.toHaveText('0');
    await page.locator('#lnkInventoryCountNotes').click();
    await expect(page.locator('#txtInventoryCountNotes')).toBeEnabled();
  };
  const leave = async () => {
    await page.locator('#backBtnInventoryCountNotes').click();
    await page.locator('#backBtnInventoryCountWarehouse_newEntry').click();
    await expectPage(page, 'inventoryCountWarehouse');
  };
  for (const round of [0, 1, 2]) {
    await openNotes(0);
    const marks = await mark(page, 700 + round);
    await leave();
    await openNotes(1);
    await expectNoTrace(page, marks);
    await leave();
    await openNotes(0);
    expect(await valuesOf(page)).toEqual(marks);
    await leave();
  }
});

test('nothing of a row of the PO report reaches the next one', async ({ page, company }) => {
  await page.locator('#btnOpenPO').click();
  const rows = page.locator('#caseViewPOReportList .case');
  for (const round of [0, 1, 2]) {
    await rows.nth(0).click();
    const marks = await mark(page, 700 + round);
    await rows.nth(1).click();
    await answer(page, 'OK');
    await expect(fields(page)).toHaveCount(1);
    await expectNoTrace(page, marks);
    await rows.nth(1).click();
  }
  expect(await sent(company)).not.toContain('MARK');
});

test('an amount that is refused keeps its page open, and the first digit of a quick one counts', async ({
  page,
}) => {
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2105"]').click();
  await page.locator('#caseDetailListPricing').click();
  await page.locator('#ulPricingUsageItemsList button').first().click();
  await expectPage(page, 'caseDetailList_pricing_detail');
  const price = page.locator('#lblPricingUsageUnitActualPrice');
  const before = await price.inputValue();
  const save = page.locator('#btnPricingDetail');
  await price.fill('1,250');
  await save.click();
  await expect(page.locator('.toast')).toContainText('1,250');
  await expectPage(page, 'caseDetailList_pricing_detail');
  await expect(price).toBeFocused();
  await expect(price).toHaveValue(before);

  await price.blur();
  // Faster than any finger.
  await price.evaluate((field) => {
    (field as HTMLInputElement).select();
    document.execCommand('insertText', false, '1');
  });
  await page.waitForTimeout(150);
  await page.keyboard.type('250');
  await expect(price).toHaveValue('1250');
});

test('a sign without which a PO is another one is not left out in silence', async ({ page }) => {
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2104"]').click();
  const field = page.locator('#txtCaseDetailListPO');
  const toasts = page.locator('.toast');
  await field.fill('');
  await field.pressSequentially("O'NEIL");
  await expect(toasts).toHaveCount(0);
  await field.fill('');
  await field.pressSequentially('4500/77/12');
  await expect(field).toHaveValue('45007712');
  await expect(toasts).toHaveText(['"/" is not possible here.']);
  await paste(field, '4500&77');
  await expect(toasts).toHaveText(['"/" is not possible here.', '"&" is not possible here.']);
});
