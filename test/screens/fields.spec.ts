/** Tests that a text for one case, unit, warehouse or PO never appears in the fields of the next one. */
import type { Locator, Page } from '@playwright/test';
import { answer, type CompanyControl, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';
import { barcode, scan } from './handScanner.ts';
import { openUsage } from './scanPage.ts';

/**
 * Finds the fields anew at each use, so the result follows the current page. Disabled fields are
 * included: `enterTexts` skips them, but `valuesOf` returns their values.
 */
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
    // An event made by a script inserts nothing by itself. `dispatchEvent` returns false if the
    // app has handled the paste and called `preventDefault`. Otherwise this line does what the
    // browser would do, at the cursor, which is why the field needs the focus first.
    if (element.dispatchEvent(event)) document.execCommand('insertText', false, pasted);
  }, text);
}

/** Fills in a text as the autofill of a phone does. */
const fillIn = (field: Locator, text: string) =>
  field.evaluate((element, known) => {
    // Setting the value from a script causes no "input" event, so the app learns of the text only
    // from "change".
    (element as HTMLInputElement).value = known;
    element.dispatchEvent(new Event('change', { bubbles: true }));
  }, text);

const waysToEnter = [
  (field: Locator, text: string) => field.fill(text),
  // The app removes the "/".
  (field: Locator, text: string) => paste(field, `/${text}`),
  fillIn,
];

/**
 * Enters a different text into each field of the page, and returns the texts. `first` is the number in the first text,
 * and decides how the texts are entered.
 */
async function enterTexts(page: Page, first: number): Promise<string[]> {
  const texts: string[] = [];
  // `all` does not wait for fields to appear, so the page must be ready before the call. `place`
  // also counts the skipped fields, which leaves gaps in the numbers but no duplicates.
  for (const [place, field] of (await fields(page).all()).entries()) {
    if (!(await field.isEnabled())) continue;
    // Number fields get digits without "MARK", so only the comparison of values in `expectNoTrace`
    // can find their texts again.
    const isNumber = ['numeric', 'decimal'].includes((await field.getAttribute('inputmode')) ?? '');
    const text = isNumber ? `${first + place}` : `MARK${first + place}`;
    // With `first` = 700, the first field is pasted into (700 % 3 = 1), the second gets `fillIn`
    // (701 % 3 = 2), and the third gets `fill` (702 % 3 = 0). The tests add the round to `first`,
    // so after three rounds each place has had all three ways.
    await waysToEnter[(first + place) % waysToEnter.length]?.(field, text);
    texts.push(text);
  }
  return texts;
}

/**
 * Typed text is not part of an element's text content, so it has to be read from `value`.
 */
const valuesOf = (page: Page) =>
  fields(page).evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));

async function expectNoTrace(page: Page, texts: readonly string[]): Promise<void> {
  // Finds marked texts outside the fields, such as in a label. The values of the fields are
  // compared below.
  await expect(page.locator('.page.current')).not.toContainText('MARK');
  const values = await valuesOf(page);
  // Without any fields, the loop below would check nothing and the test would pass.
  expect(values.length).toBeGreaterThan(0);
  // A price field can show the entered 700 as "700.00", so the decimals are removed before the
  // comparison.
  for (const value of values) expect(texts).not.toContain(value.replace(/\.00$/, ''));
}

/**
 * Joins all requests into one string, so that a marked text is found in whatever part of a request
 * it was sent.
 */
const sent = async (company: CompanyControl) => JSON.stringify(await company.requests());

// `slow` triples the time limit, because signing in may first have to prepare a device with a full
// download.
test.beforeEach(async ({ page }) => {
  test.slow();
  await signInWithData(page);
});

/** The pages of a case with fields: the id of the row that opens the page, and of the Back button. */
const casePages = [
  ['caseDetailListNotes', 'btnCaseDetailListNotesBack'],
  ['caseDetailListCaseIdenifier', 'btnCaseIdentifierBack'],
  ['caseDetailListPricing', 'backBtnCaseDetailList_pricing'],
] as const;

test('shows no text of one case in the next case, and sends no text that the user has discarded', async ({
  page,
  company,
}) => {
  const open = async (caseId: number) => {
    await page.locator(`[data-case="${caseId}"]`).click();
    await expect(page.locator('#caseDetailList .caseBar')).toContainText(String(caseId));
  };
  // Until the new page is ready, the case page stays visible, and has fields too.
  const openPage = async (row: string) => {
    await page.locator(`#${row}`).click();
    await expect(page.locator('.page.current')).not.toHaveId('caseDetailList');
    await expect(fields(page)).not.toHaveCount(0);
  };
  await page.locator('#btnCaseView').click();
  // Collects the texts of all rounds, so that a text that appears only a round later is found too.
  const texts: string[] = [];
  for (const round of [0, 1, 2]) {
    await open(2104);
    for (const [place, [row, back]] of casePages.entries()) {
      await openPage(row);
      // The pages start 20 apart, at 700, 720 and 740 in the first round, so that their texts
      // differ and a failure shows which page a text came from.
      const entered = await enterTexts(page, 700 + 20 * place + round);
      texts.push(...entered);
      await page.locator(`#${back}`).click();
      await expectPage(page, 'caseDetailList');
      await openPage(row);
      // The page still shows the texts for this case.
      const values = (await valuesOf(page)).map((value) => value.replace(/\.00$/, ''));
      expect(values).toEqual(entered);
      await page.locator(`#${back}`).click();
      await expectPage(page, 'caseDetailList');
    }
    // The case page has fields of its own, whose numbers start at 790, above those of the other
    // pages.
    texts.push(...(await enterTexts(page, 790 + round)));
    await page.locator('#btnCaseDetailListBack').click();
    await expect(dialog(page)).toContainText('Any changes will be lost');
    await answer(page, 'OK');
    await expectPage(page, 'caseView');

    await open(2105);
    await expectNoTrace(page, texts);
    for (const [row, back] of casePages) {
      await openPage(row);
      await expectNoTrace(page, texts);
      await page.locator(`#${back}`).click();
      await expectPage(page, 'caseDetailList');
    }
    // Looking at the pages must not count as a change: the case has no "*", and Back leads to the
    // list without a question.
    await expect(page.locator('#caseDetailList .caseBar')).not.toContainText('*');
    await page.locator('#btnCaseDetailListBack').click();
    await expectPage(page, 'caseView');
  }
  expect(await sent(company)).not.toContain('MARK');
});

test('shows no text of one used unit on the page of the next unit', async ({ page }) => {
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
    const texts = await enterTexts(page, 700 + round);
    await page.locator('#lnkUsageNotes').click();
    await expectPage(page, 'caseDetailList_usage_addItems_catalog_notes');
    texts.push(...(await enterTexts(page, 710 + round)));
    await page.locator('#btnBackUsageNotes').click();
    // The notes were entered last, so the last text is the one that the label must show.
    await expect(page.locator('#lblUsageNotes')).toContainText(texts.at(-1) ?? '');
    await page.locator('#btnBackAddItem').click();
    await open(tagged);
    // `texts` holds the entries of both pages, so a note that turns up among the unit's own fields
    // is found as well, and the other way round.
    await expectNoTrace(page, texts);
    await page.locator('#lnkUsageNotes').click();
    await expectNoTrace(page, texts);
    await page.locator('#btnBackUsageNotes').click();
    await page.locator('#btnBackAddItem').click();
  }
});

test('shows the notes of a warehouse count only for this warehouse', async ({ page }) => {
  await page.locator('#btnInventoryCount').click();
  const openNotes = async (place: number) => {
    await page.locator('#inventoryCountWarehouse .row').nth(place).click();
    await expectPage(page, 'inventoryCountWarehouse_newEntry');
    // The notes of an empty count cannot be edited.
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
    // The first round pastes, before this test has entered any notes. The next two use `fillIn`
    // and `fill`, which replace the whole text of the round before.
    const texts = await enterTexts(page, 700 + round);
    await leave();
    await openNotes(1);
    await expectNoTrace(page, texts);
    await leave();
    await openNotes(0);
    // The notes must come back for their own warehouse. Without this check, an app that loses all
    // notes would pass.
    expect(await valuesOf(page)).toEqual(texts);
    await leave();
  }
});

test('shows no PO that was typed for one case in the PO field of the next case', async ({
  page,
  company,
}) => {
  await page.locator('#btnOpenPO').click();
  const rows = page.locator('#caseViewPOReportList .case');
  for (const round of [0, 1, 2]) {
    await rows.nth(0).click();
    const texts = await enterTexts(page, 700 + round);
    await rows.nth(1).click();
    // The typed PO is not saved, so the tap on another case brings up a question, and OK discards
    // the text.
    await answer(page, 'OK');
    await expect(fields(page)).toHaveCount(1);
    await expectNoTrace(page, texts);
    await rows.nth(1).click();
  }
  expect(await sent(company)).not.toContain('MARK');
});

test('stays on the page if a price is refused, and keeps the first digit of a quickly typed price', async ({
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

  // The refused price has left the focus in the field. Remove it, so that the next step starts
  // with a field that gets the focus anew.
  await price.blur();
  // Type the first digit when the field gets the focus, before the app selects the old price.
  await price.evaluate((field) => {
    (field as HTMLInputElement).select();
    document.execCommand('insertText', false, '1');
  });
  // Gives a delayed selection time to happen. If it selected the "1" that is already typed, the
  // next keys would replace it, and the field would contain 250 instead of 1250.
  await page.waitForTimeout(150);
  await page.keyboard.type('250');
  await expect(price).toHaveValue('1250');
});

test('tells the user if it removes "/" or "&" from a PO, because this changes the number', async ({
  page,
}) => {
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2104"]').click();
  const field = page.locator('#txtCaseDetailListPO');
  const toasts = page.locator('.toast');
  await field.fill('');
  // An apostrophe is allowed, so it must not cause a message.
  await field.pressSequentially("O'NEIL");
  await expect(toasts).toHaveCount(0);
  await field.fill('');
  await field.pressSequentially('4500/77/12');
  await expect(field).toHaveValue('45007712');
  // Two slashes are removed, but only one message appears. The list must match exactly, so a
  // repeated message would fail here.
  await expect(toasts).toHaveText(['"/" is not possible here.']);
  await paste(field, '4500&77');
  // The paste adds its own message below the first one, which must still be visible at this time.
  await expect(toasts).toHaveText(['"/" is not possible here.', '"&" is not possible here.']);
});
