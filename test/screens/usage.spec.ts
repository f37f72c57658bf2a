import type { Page } from '@playwright/test';
import dayjs from 'dayjs';
import {
  answer,
  type CompanyControl,
  chooseDay,
  dialog,
  enter,
  expect,
  expectPage,
  openKeyboard,
  signInWithData,
  test,
} from './fixtures.ts';
import { barcode, items, scan, typeFast } from './handScanner.ts';
import { cartCount, openScanPage, openUsage } from './scanPage.ts';

/** Returns the lots in the last usage that the app has sent. */
async function sentLots(company: CompanyControl): Promise<(string | undefined)[]> {
  await expect.poll(() => company.requests('updateCaseUsageItemsV2')).not.toHaveLength(0);
  const requests = await company.requests('updateCaseUsageItemsV2');
  const lines = requests.at(-1)?.parameters.usageItems as readonly string[];
  return lines.map((line) => line.split('||')[2]);
}

test.beforeEach(async ({ page }) => {
  test.slow();
  await signInWithData(page);
});

test('records twenty fast scans in the right order, and keeps them if the app is closed', async ({
  page,
  context,
  company,
}) => {
  await openScanPage(page);
  const before = Number(await cartCount(page).textContent());
  for (let index = 0; index < 20; index++) await scan(page, barcode(index));
  await expect(page.locator('.answer')).toContainText('L19');
  await expect(cartCount(page)).toHaveText(String(before + 20));
  // Close the app while it is still storing the next unit.
  await scan(page, barcode(20));
  await page.close();

  const again = await context.newPage();
  await again.goto('/');
  await enter(again);
  const lots = await sentLots(company);
  expect(lots.slice(before, before + 20)).toEqual(Array.from({ length: 20 }, (_, index) => `L${index}`));
  expect([before + 20, before + 21]).toContain(lots.length);
});

test.describe('if the network is lost', () => {
  const pages: Record<string, (page: Page) => Promise<unknown>> = {
    async signature(page) {
      await openUsage(page, 2103);
      await page.locator('#lnkUsageCart').click();
      await page.locator('#lnkCaseDetailListUsageAccountSignature').click();
    },
    async caseDetailList_usage_addItems(page) {
      await openScanPage(page);
      await scanThroughLoss(page);
      await expect(page.locator('#ulUsageCatalogs')).toContainText('L4');
    },
    async inventoryCountWarehouse_newEntry(page) {
      await page.locator('#btnInventoryCount').click();
      await page.locator('#inventoryCountWarehouse .row').first().click();
      await expectPage(page, 'inventoryCountWarehouse_newEntry');
      await scanThroughLoss(page);
      await expect(page.locator('.total output')).toHaveText('4');
    },
  };

  async function scanThroughLoss(page: Page): Promise<void> {
    await scan(page, barcode(1));
    await page.clock.install();
    await page.context().setOffline(true);
    await scan(page, barcode(2));
    await expect(page.locator('.answer')).toHaveText([/ L2\s/]);
    await page.clock.runFor(5000);
    await expect(page.locator('.answer')).toHaveText(['Network connection failed.', / L2\s/]);
    await scan(page, barcode(3));
    await scan(page, barcode(4));
    await expect(page.locator('.answer.news')).toHaveText('Network connection failed.');
    await page.context().setOffline(false);
    await expect(page.locator('.answer.news')).toHaveCount(0);
  }

  for (const [id, open] of Object.entries(pages)) {
    test(`asks nothing, and stays on the page "${id}"`, async ({ page, context }) => {
      await open(page);
      await expectPage(page, id);
      if (id === 'signature') await page.clock.install();
      await context.setOffline(true);
      await page.clock.runFor(5000);
      await expect(page.getByText('Network connection failed.')).toBeVisible();
      await expect(page.getByRole('alertdialog')).toHaveCount(0);
      await expectPage(page, id);
    });
  }
});

test('lets the user record a typed item when they leave the page, or says that its lot is missing', async ({
  page,
  company,
}) => {
  await openScanPage(page);
  await page.locator('#txtUsageCatalog').pressSequentially(items[1]?.catNum ?? '');
  await page.keyboard.press('Enter');
  await page.locator('#txtUsageLotCode').pressSequentially('TYPED');
  await page.getByRole('button', { name: '<< Case' }).click();
  const used = page.locator('#caseDetailListUsage .usageCartCount');
  const before = Number(await used.textContent());
  await answer(page, 'Yes');
  await expect(used).toHaveText(String(before + 1));
  await expect(page.locator('.toast', { hasText: 'TYPED' })).toBeVisible();
  await page.locator('#caseDetailListUsage').click();
  await page.locator('#lnkUsageAddItems').click();
  await page.locator('#btnAddItems').click();
  await expect(page.locator('#ulUsageCatalogs')).toContainText('TYPED');

  await page.locator('#txtUsageCatalog').fill(items[2]?.catNum ?? '');
  await page.getByRole('button', { name: '<< Case' }).click();
  await expect(dialog(page)).toContainText(`${items[2]?.catNum} was not added: its lot code is missing.`);
  await answer(page, 'OK');
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  expect(await sentLots(company)).toContain('TYPED');
});

test('adds each barcode of a scanner that types Tab instead of Enter', async ({ page }) => {
  await openScanPage(page);
  const lines = page.locator('#ulUsageCatalogs .line');
  const [second, third] = [2, 3].map((index) => barcode(index).slice(0, 16));
  for (const text of [barcode(1), second, '10L2', third, '10L3', barcode(4)])
    await typeFast(page, text ?? '', 'Tab');
  await expect(lines).toHaveText([/L4/, /L3/, /L2/, /L1/]);
  for (const [index, name] of [4, 3, 2, 1].entries())
    await expect(lines.nth(index)).toContainText(items[name]?.catNum ?? 'no number');
});

test('never adds a scan to a text that the user has typed without pressing Enter', async ({ page }) => {
  await openScanPage(page);
  const number = page.locator('#txtUsageCatalog');
  const catNum = items[2]?.catNum ?? '';
  await scan(page, barcode(2).slice(0, 16));
  await expect(number).toHaveValue(catNum);
  await page.locator('#txtUsageLotCode').fill('24A7');
  await page.waitForTimeout(600);
  await typeFast(page, barcode(3), 'Tab');
  await expect(page.locator('#ulUsageCatalogs .line')).toHaveText([/ L3\s/]);
  await expect(page.locator('.refusal')).toHaveText([
    `${catNum} was not added: its lot code is missing.`,
    '24A7 was typed, but not added. The next scan has replaced it.',
  ]);
});

test('records no incomplete lot if the user taps a button while the scanner is still typing', async ({
  page,
}) => {
  await openScanPage(page);
  /** Taps a button, and types the next character of the scan at the same moment. */
  const tapDuringScan = (id: string) =>
    page.evaluate((buttonId) => {
      document.getElementById(buttonId)?.click();
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key: '1', bubbles: true }));
    }, id);
  const lines = page.locator('#ulUsageCatalogs .line');
  await typeFast(page, barcode(1, 'LOT'));
  await tapDuringScan('btnUsageSubmit');
  await scan(page, '23');
  await expect(lines).toHaveText([/Lot Code LOT23/]);

  await typeFast(page, barcode(2, 'LOT'));
  await tapDuringScan('backBtnCaseDetailList_usage_addItems');
  await expect(dialog(page)).toContainText(`${items[2]?.catNum} was not added: its lot code is missing.`);
  await answer(page, 'OK');
  await page.locator('#btnAddItems').click();
  await expect(lines).toHaveCount(1);
});

test('lets no scan answer a question or press a button', async ({ page }) => {
  await openScanPage(page);
  await scan(page, barcode(1));
  await expect(page.locator('.answer')).toContainText('L1');
  const count = (await cartCount(page).textContent()) ?? '';
  await page.locator('#lnkUsageDeleteAllEntries').click();
  await expect(dialog(page)).toContainText('2006');
  await scan(page, barcode(2));
  await expect(dialog(page)).toContainText('2006');
  await answer(page, 'Cancel');
  await expect(cartCount(page)).toHaveText(count);

  // A tap does not interrupt a scan.
  await page.keyboard.type(barcode(3).slice(0, 9));
  await page.locator('#btnUsageAddQtyPlus').click();
  await scan(page, barcode(3).slice(9));
  await expect(page.locator('.answer')).toContainText('L3, now \u00D72');
  await expect(cartCount(page)).toHaveText(String(Number(count) + 2));

  // The message about a refused scan does not stop the next scan.
  await scan(page, '0100999999999993');
  await expect(page.locator('.answer.refusal')).toContainText('0100999999999993');
  await scan(page, barcode(4));
  await expect(page.locator('.answer').first()).toContainText('L4');

  // Refused texts are shown in their fields again. The next scan must not be added to them.
  for (const _ of ['accepted', 'refused']) {
    await page.locator('#txtUsageCatalog').fill('OPK-F01');
    await page.locator('#txtUsageLotCode').fill('TAGGED');
    await page.locator('#txtRFIDNUmber').fill('3034257BF7194E4000001A85');
    await page.locator('#btnUsageSubmit').click();
    await expect(page.locator('#txtRFIDNUmber')).toHaveValue('');
    await expect(page.locator('.answer').first()).toContainText('TAGGED');
  }
  await expect(page.locator('.answer.refusal', { hasText: '2033' })).toBeVisible();
  await expect(page.locator('#txtUsageCatalog')).toHaveValue('OPK-F01');
  await scan(page, barcode(5));
  await expect(page.locator('.answer').first()).toContainText('L5');

  // After a typed text and Tab, the space bar presses a button, for users who work without a mouse.
  await page.locator('#txtRFIDNUmber').press('1');
  await page.keyboard.press('Tab');
  await page.locator('#lnkUsageDeleteAllEntries').press('Space');
  await expect(dialog(page)).toContainText('2006');
});

test('keeps the fields and one message visible above the keyboard of a phone', async ({ page }) => {
  await openScanPage(page);
  await scan(page, '0100999999999993');
  await expect(page.locator('.answer.refusal')).toBeVisible();
  await scan(page, barcode(1));
  await expect(page.locator('.answer').first()).toContainText('L1');
  await page.locator('#txtUsageCatalog').click();
  await openKeyboard(page);
  // This line fails if more than one message is visible.
  const line = await page.locator('.answer:visible').boundingBox();
  for (const field of ['#txtUsageCatalog', '#txtUsageLotCode']) {
    const box = await page.locator(field).boundingBox();
    expect((box?.y ?? 0) + (box?.height ?? 0)).toBeLessThanOrEqual(line?.y ?? 0);
  }
});

test('recognises a label that is scanned while the field for RFID tags has the focus', async ({ page }) => {
  await openScanPage(page);
  const [answer, rfid] = [page.locator('.answer').first(), page.locator('#txtRFIDNUmber')];
  const tag = async (text: string) => {
    await rfid.focus();
    await scan(page, text);
    await expect(answer).toHaveText(text);
    await expect(rfid).toBeFocused();
  };
  await tag('901');
  await scan(page, barcode(3, '1234567'));
  await expect(answer).toContainText('Lot Code 1234567');
  await tag('902');
  for (const text of [barcode(4).slice(0, 16), '1730010010L4']) await scan(page, text);
  await expect(answer).toContainText('Lot Code L4');

  // A refused tag is shown in its field again, and must not be added to the next label.
  await page.locator('#txtUsageCatalog').fill('OPK-F01');
  await rfid.fill('xyz');
  await page.locator('#btnUsageSubmit').click();
  await expect(answer).toContainText('1058');
  await expect(rfid).toHaveValue('xyz');
  await scan(page, barcode(5));
  await expect(answer).toContainText('Lot Code L5');
  await expect(rfid).toHaveValue('');
});

test('never takes a plain catalog number for a lot or a tag, and never adds it to another text', async ({
  page,
}) => {
  await openScanPage(page);
  const [first = '', second = '', third = ''] = items.slice(1).map(({ catNum }) => catNum);
  const number = page.locator('#txtUsageCatalog');
  const waitFor = async (text: string, catNum = text) => {
    await scan(page, text);
    await expect(number).toHaveValue(catNum);
    await expect(page.locator('#txtUsageLotCode')).toBeFocused();
  };
  const unit = (catNum: string, lot: string) =>
    expect(page.locator('#ulUsageCatalogs li', { hasText: lot })).toContainText(catNum);

  // The first item is scanned without its lot, and the second item twice.
  await waitFor(first);
  await waitFor(second);
  await scan(page, second);
  await expect(page.locator('.refusal')).toContainText([/more than once/, /not added/]);
  await scan(page, 'LOT2');
  await unit(second, 'LOT2');

  // The next scan replaces the number that waits for its lot, wherever the caret is.
  for (const [caret, text] of [first, second, barcode(4, 'LOT4')].entries()) {
    await waitFor(third);
    await number.click();
    await number.evaluate((field: HTMLInputElement, at) => field.setSelectionRange(at, at), caret * 3);
    await scan(page, text);
    await expect(number).toHaveValue(text.length > 6 ? '' : text);
  }
  await unit(items[4]?.catNum ?? '', 'LOT4');

  // Even a short text is reported, because it can be a lot whose number was not scanned.
  await scan(page, 'Q12');
  await scan(page, barcode(5, 'LOT5'));
  await unit(items[5]?.catNum ?? '', 'LOT5');
  await expect(page.locator('.refusal').first()).toContainText('Q12 was not added: the other barcode');

  await page.locator('#txtRFIDNUmber').focus();
  await waitFor(third);
  await scan(page, 'LOT3');
  await unit(third, 'LOT3');
  await expect(page.locator('#ulUsageCatalogs li')).toHaveCount(4);
});

test('when the user leaves the page, records a typed item only if they agree, and reports an unknown number', async ({
  page,
}) => {
  await openScanPage(page);
  const before = Number(await cartCount(page).textContent());
  const leaveWith = async (catalog: string, lot: string) => {
    await page.locator('#txtUsageCatalog').fill(catalog);
    await page.locator('#txtUsageLotCode').fill(lot);
    await page.locator('#backBtnCaseDetailList_usage_addItems').click();
  };
  await leaveWith('VPK', 'L');
  await expect(dialog(page)).toContainText('VPK, L was not added: it is not in the catalog.');
  await answer(page, 'OK');
  await page.locator('#btnAddItems').click();
  await expectPage(page, 'caseDetailList_usage_addItems');
  await leaveWith('TYPO', '');
  await expect(dialog(page)).toContainText('TYPO was not added: its lot code is missing.');
  await answer(page, 'OK');

  for (const [reply, entered] of [
    ['No', 0],
    ['Yes', 2],
  ] as const) {
    await page.locator('#btnAddItems').click();
    await expectPage(page, 'caseDetailList_usage_addItems');
    await page.locator('#btnUsageAddQtyPlus').click();
    await leaveWith('vpk-f01', 'L7');
    await expect(dialog(page)).toContainText('VPK-F01, Lot Code L7');
    await answer(page, reply);
    await page.locator('#btnAddItems').click();
    await expect(cartCount(page)).toHaveText(String(before + entered));
    await page.locator('#backBtnCaseDetailList_usage_addItems').click();
  }
});

test('tells the user which item was refused after they have left the page, and resets the quantity', async ({
  page,
}) => {
  await openScanPage(page);
  await page.locator('#btnUsageAddQtyPlus').click();
  await page.locator('#txtUsageCatalog').fill('010099999999999310L1');
  // Leave the page at once, before the app has searched the catalog.
  await page.locator('#txtUsageCatalog').evaluate((field) => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    document.querySelector<HTMLElement>('.page.current .btnBackToCase')?.click();
  });
  await expect(dialog(page)).toContainText(/#2102\s.*00999999999993.*\s.*not in database/);
  await answer(page, 'OK');
  await page.locator('#caseDetailListUsage').click();
  await page.locator('#lnkUsageAddItems').click();
  await page.locator('#btnAddItems').click();
  await expect(page.locator('#spanUsageAddQty')).toHaveText('1');
});

test('reports an item whose lot is missing, and accepts the next item', async ({ page }) => {
  await openScanPage(page);
  const [first, second] = [items[1]?.catNum ?? '', items[2]?.catNum ?? ''];
  const gtinOf = (index: number) => barcode(index).slice(0, 16);
  const refusals = page.locator('.answer.refusal');
  const before = Number(await cartCount(page).textContent());

  // A number is scanned twice, which can mean one box or two. The next item has all in one barcode.
  for (const text of [gtinOf(1), gtinOf(1)]) await scan(page, text);
  await expect(refusals).toHaveText([new RegExp(`^${first} was scanned more than once`)]);
  await scan(page, barcode(2));
  await expect(page.locator('.answer', { hasText: 'L2' })).toContainText(second);
  await expect(refusals).toHaveText([new RegExp(`^${first} was not added`)]);

  // This time, the lot is scanned at the end.
  for (const text of [gtinOf(7), gtinOf(7), gtinOf(7), '10L7']) await scan(page, text);
  await expect(page.locator('.answer', { hasText: 'L7' })).toBeVisible();
  await expect(refusals).toHaveText([/scanned more than once/, /was not added/]);
  await refusals.first().click();
  await expect(refusals).toHaveCount(1);

  // The second barcode is from the same label and also contains the lot, so nothing is missing.
  for (const text of [gtinOf(3), barcode(3), gtinOf(4), '10L4']) await scan(page, text);
  await expect(page.locator('.answer', { hasText: 'L4' })).toBeVisible();
  await expect(refusals).toHaveCount(1);
  await expect(cartCount(page)).toHaveText(String(before + 4));

  // "10" marks a lot in a GS1 barcode, but is not removed from a typed lot.
  await scan(page, gtinOf(5));
  await page.locator('#txtUsageLotCode').fill('10A');
  await page.locator('#btnUsageSubmit').click();
  await expect(page.locator('.answer', { hasText: '10A' })).toBeVisible();

  // A deleted item is not restored when the expiry date of the next label is scanned.
  const number = page.locator('#txtUsageCatalog');
  await scan(page, gtinOf(8));
  await expect(number).toHaveValue(items[8]?.catNum ?? '');
  await number.fill('');
  await scan(page, ']C117300100');
  await expect(number).toHaveValue('');

  // A quantity counts only for the next box, even if this box is refused, or its lot is missing.
  for (const [index, scans] of [
    ['A123456789012345678901', 'L6'],
    ['0100999999999993'],
    [gtinOf(8)],
  ].entries()) {
    await page.locator('#btnUsageAddQtyPlus').click();
    for (const text of [...scans, barcode(6)]) await scan(page, text);
    await expect(page.locator('.answer').first()).toContainText(
      `Lot Code L6${index ? `, now \u00D7${index + 1}` : ''}`,
    );
  }

  // An item stops waiting for its lot when another item is scanned, even if the other item's barcode cannot be read.
  await scan(page, gtinOf(8));
  await expect(number).toHaveValue(items[8]?.catNum ?? '');
  await scan(page, `${gtinOf(9)}305`);
  await expect(page.locator('.answer', { hasText: gtinOf(9).slice(2) })).toContainText('cannot be read');
  await expect(number).toHaveValue('');
});

test('never adds a lot to the previous box if the user scans the lot before its number', async ({ page }) => {
  await openScanPage(page);
  const [first = '', second = '', third = ''] = items.slice(1).map(({ catNum }) => catNum);
  const hibc = (number: string) => `+H123${number.replace('-', '')}1C`;
  const [refusals, answered] = [page.locator('.answer.refusal'), page.locator('.answer').first()];

  await scan(page, ']C110LOT1');
  await expect(refusals).toHaveText('LOT1 is not added yet: scan its catalog number.');
  await expect(page.locator('#txtUsageLotCode')).toHaveValue('LOT1');
  await scan(page, barcode(1).slice(0, 16));
  await expect(dialog(page)).toContainText(`${first}, Lot Code LOT1`);
  // On an iPhone, an element with `autofocus` would take the focus away from the scan field.
  await expect(page.locator('#txtUsageLotCode')).toBeFocused();
  await expect(dialog(page).locator('[autofocus]')).toHaveCount(0);
  // A scan does not answer the question, not even with a second Enter. The next scans wait until the user answers.
  await scan(page, barcode(4));
  await scan(page, ']C110LOT2');
  await page.keyboard.press('Enter');
  await expect(page.locator('.answer.waiting')).toHaveText([
    'LOT2 waits for your answer.',
    `${items[4]?.catNum}, L4 waits for your answer.`,
  ]);
  await page.keyboard.type(second.slice(0, 3));
  await answer(page, 'Yes');
  await scan(page, second.slice(3));
  await expect(answered).toContainText(`${second}, Lot Code LOT2`);
  await expect(refusals).toHaveCount(0);

  // The app now knows that the user scans the lot first. It asks again only if the text after a lot can be a lot too.
  for (const text of ['+$LOT3LC', hibc(third), ']C110LOT4']) await scan(page, text);
  await expect(answered).toContainText('Lot Code LOT3');
  await scan(page, 'LOT5');
  await expect(dialog(page)).toContainText('LOT5, Lot Code LOT4 This number is not in the catalog');
  await answer(page, 'No');
  await expect(refusals).toHaveText('LOT4 was not added: its catalog number is missing.');
  // The app also asks whether this number and the text before are on one box.
  await scan(page, first);
  await expect(dialog(page)).toContainText(`${first}, Lot Code LOT5`);
  await answer(page, 'Yes');
  await expect(answered).toContainText(`${first}, Lot Code LOT5`);

  // A lot that the user deletes from its field is forgotten.
  await scan(page, ']C110LOT6');
  await expect(page.locator('#txtUsageLotCode')).toHaveValue('LOT6');
  await page.locator('#txtUsageLotCode').fill('');
  await page.locator('.page.current .btnBackToCase').click();
  await expectPage(page, 'caseDetailList');
  await expect(dialog(page)).toHaveCount(0);
});

test('shows one message about a number that is not in the catalog, until the user deletes the unit', async ({
  page,
}) => {
  await openScanPage(page);
  const warning = page.locator('.answer.doubtful');
  for (const text of [/^TYPO, Lot Code L1\s+Added, but/, /^TYPO, Lot Code L1, now \u00D72\s/]) {
    await page.locator('#txtUsageCatalog').fill('typo');
    await page.locator('#txtUsageLotCode').fill('L1');
    await page.locator('#btnUsageSubmit').click();
    await expect(warning).toHaveText([text]);
  }
  await page.locator('#ulUsageCatalogs .line', { hasText: 'TYPO' }).click();
  await expectPage(page, 'caseDetailList_usage_addItems_catalog');
  await page.locator('#btnBackAddItem').click();
  await expectPage(page, 'caseDetailList_usage_addItems');
  await expect(warning).toHaveCount(1);
  await page.locator('#ulUsageCatalogs .line', { hasText: 'TYPO' }).click();
  await page.locator('#lnkUsageDeleteSingleEntry').click();
  await answer(page, 'OK');
  await expectPage(page, 'caseDetailList_usage_addItems');
  await expect(warning).toHaveCount(0);
});

test('adds one more unit to the selected line, or in a new line right below', async ({ page }) => {
  await openUsage(page, 2105);
  await page.locator('#lnkUsageCart').click();
  const lines = page.locator('#ulUsageList li');
  const selected = page.locator('#ulUsageList .selected');
  const [less, more] = [page.locator('#btnUsageQtyMinus'), page.locator('#btnUsageQtyPlus')];
  await expect(cartCount(page)).toHaveText(/[1-9]/);
  const total = Number(await cartCount(page).textContent());

  await lines.filter({ hasText: 'L77' }).filter({ hasText: '\u00D73' }).first().locator('.itemText').click();
  await more.click();
  await expect(selected.locator('output')).toHaveText('4');
  await less.click();
  await expect(selected.locator('output')).toHaveText('3');

  const ofKit = lines.filter({ hasNotText: 'L77' }).first();
  await ofKit.locator('.itemText').click();
  await expect(less).toBeDisabled();
  await more.click();
  await expect(selected.locator('output')).toHaveText('1');
  await expect(selected.locator('+ li')).toContainText('Added');
  await expect(cartCount(page)).toHaveText(String(total + 1));
  await less.click();
  await expect(lines.filter({ hasText: 'Added' })).toHaveCount(0);
  await expect(cartCount(page)).toHaveText(String(total));

  // Fast taps count for the selected line, even if the user then taps another line or leaves the page at once.
  const tapFast = (next: string) =>
    page.evaluate((selector) => {
      for (let taps = 0; taps < 5; taps++) document.getElementById('btnUsageQtyPlus')?.click();
      document.querySelector<HTMLElement>(selector)?.click();
    }, next);
  await lines.filter({ hasText: 'L77' }).locator('.itemText').click();
  await tapFast('#ulUsageList li:not(.selected) .itemText');
  await expect(lines.filter({ hasText: 'L77' })).toContainText('\u00D78');
  await lines.filter({ hasText: 'L77' }).locator('.itemText').click();
  await tapFast('#backBtnCaseDetailList_usage_list');
  await expectPage(page, 'caseDetailList_usage');
  await page.locator('#lnkUsageCart').click();
  await expect(lines.filter({ hasText: 'L77' })).toContainText('\u00D713');
  await expect(cartCount(page)).toHaveText(String(total + 10));
});

test('lets the user change and sign the list of used units, and sends them with the case', async ({
  page,
  company,
}) => {
  await openScanPage(page, 2103);
  await scan(page, barcode(4, 'ZZ'));
  await expect(page.locator('.answer')).toContainText('ZZ');
  await cartCount(page).click();
  await expectPage(page, 'caseDetailList_usage_list');
  const line = page.locator('#ulUsageList li', { hasText: 'ZZ' });
  // The line already describes the item, although the server has not sent a description yet.
  await expect(line).toContainText(items[4]?.description ?? 'no description');
  await line.locator('.itemText').click();
  for (let tap = 0; tap < 3; tap++) await page.locator('#btnUsageQtyPlus').click();
  await page.locator('#btnUsageQtyMinus').click();
  await expect(line.locator('output')).toHaveText('3');

  await page.locator('#lnkCaseDetailListUsageAccountSignature').click();
  await expectPage(page, 'signature');
  await page.locator('#signatureName').fill('R. Hartwell');
  await expect(page.locator('#btnSignatureAccept')).toBeDisabled();
  const draw = async () => {
    await page.locator('#signatureCanvas').hover();
    await page.mouse.down();
    await page.mouse.move(120, 260, { steps: 5 });
    await page.mouse.up();
  };
  await page.locator('#signatureName').fill(' ');
  await draw();
  await expect(page.locator('#btnSignatureAccept')).toBeDisabled();
  await page.locator('#signatureName').fill('R. Hartwell');
  await draw();
  await scan(page, barcode(5));
  await expect(page.locator('#signatureName')).toHaveValue('R. Hartwell');
  await page.locator('#backBtnSignature').click();
  await expect(dialog(page)).toContainText('2087');
  await answer(page, 'Cancel');
  await page.locator('#btnSignatureAccept').click();
  await expect(page.locator('#lnkCaseDetailListUsageAccountSignature')).toContainText('R. Hartwell');
  await page.locator('.page.current .btnBackToCase').click();
  await expectPage(page, 'caseDetailList');
  await page.locator('#caseDetailListManufCaseIdName').click();
  await page.locator('#rb_MCID_Yes').check();
  await page.locator('#btnManufacturerCaseIdPopupOk').click();
  await page.locator('#btnCaseDetailListSaveCaseView').click();
  await expect(page.locator('.toast')).toContainText('updated successfully');
  expect((await sentLots(company)).filter((lot) => lot === 'ZZ')).toHaveLength(3);
});

test('does not let a long list jump during scrolling, and keeps its position when the user returns', async ({
  page,
}) => {
  await openScanPage(page);
  for (let index = 0; index < 60; index++) await scan(page, barcode(index % 30, `L${index}`));
  await expect(page.locator('.answer')).toContainText('L59');
  /** Scrolls in small steps, as a finger does. Returns all different heights of the content. */
  const scrollTo = (goal: number) =>
    page.locator('.page.current .content').evaluate(async (content, goal) => {
      const lengths = new Set<number>();
      const way = goal - content.scrollTop;
      for (let step = 29; step >= 0; step--) {
        content.scrollTop = goal - (way * step) / 30;
        for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
        lengths.add(content.scrollHeight);
      }
      return [...lengths];
    }, goal);
  await scrollTo(4000);
  // If rows above the visible ones changed their height, the list would jump on an iPhone.
  expect(await scrollTo(2300)).toHaveLength(1);

  const line = page.locator('#ulUsageCatalogs .line', { hasText: 'L40' });
  const place = () => line.evaluate((element) => Math.round(element.getBoundingClientRect().top));
  const before = await place();
  await line.click();
  await expectPage(page, 'caseDetailList_usage_addItems_catalog');
  await page.locator('#btnBackAddItem').click();
  await expect(page.locator('#txtUsageCatalog')).toBeFocused();
  expect(await place()).toBe(before);
  await scan(page, barcode(1, 'NEXT'));
  await expect(page.locator('.answer')).toContainText('NEXT');
  await expect(page.locator('#txtUsageCatalog')).toBeInViewport();
});

test('keeps the lot field, and the next month in the calendar, within reach with very large letters on a small phone', async ({
  page,
}) => {
  const browser = await page.context().newCDPSession(page);
  await signInWithData(page);
  await page.setViewportSize({ width: 360, height: 640 });
  await browser.send('Emulation.setEmulatedOSTextScale', { scale: 2 });
  await openScanPage(page);
  await scan(page, barcode(3));
  await scan(page, 'VPK-F03');
  const lot = page.locator('#txtUsageLotCode');
  await expect(lot).toBeFocused();
  // Check that no other element covers the field.
  await lot.click({ trial: true, timeout: 5000 });
  await signInWithData(page);
  await page.locator('#btnPostACase').click();
  await page.locator('#lbl_loaner_case').click();
  await page.locator('#caseDetailListSurgeryDate').click();
  await chooseDay(page, dayjs().add(1, 'month').date(12));
  await expect(page.locator('#dayPicker')).toHaveCount(0);
});
