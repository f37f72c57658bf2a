import type { Page, Route } from '@playwright/test';
import {
  answer,
  type CompanyControl,
  dialog,
  endApp,
  enter,
  expect,
  expectPage,
  signInWithData,
  test,
} from './fixtures.ts';
import { barcode, items, scan } from './handScanner.ts';

async function openCount(page: Page, list = 'inventoryCountWarehouse'): Promise<void> {
  await page.locator('#btnInventoryCount').click();
  await expectPage(page, list);
  await page.locator(`#${list} .row`).first().click();
  await expectPage(page, `${list}_newEntry`);
}

const total = (page: Page) => page.locator('.page.current .total output');
const commitButton = (page: Page) => page.getByRole('button', { name: 'Commit', exact: true });
const toast = (page: Page, hasText: string) => page.locator('.toast', { hasText });
const commit = (page: Page) => commitButton(page).click();

/** Returns all lots that the app has sent. A lot that was sent twice is listed twice. */
async function sentLots(company: CompanyControl): Promise<(string | undefined)[]> {
  const requests = await company.requests('postInventoryCountWarehouse');
  return requests.flatMap(({ parameters }) =>
    (parameters.inventoryScanDetail as readonly string[]).map((line) => line.split('||')[2]),
  );
}

test.beforeEach(async ({ page }) => {
  test.slow();
  await page.clock.install();
  await signInWithData(page);
});

test('keeps a count if the app is closed between two requests, and sends every unit once', async ({
  page,
  context,
  company,
}) => {
  await openCount(page);
  for (let index = 0; index < 60; index++) await scan(page, barcode(index % 30, `L${index}`));
  await expect(total(page)).toHaveText('60');
  await scan(page, barcode(1, 'WRONG'));
  await page.locator('.counted button', { hasText: 'WRONG' }).click();
  await page.locator('#lnkDeleteSingleWarehouseEntry').click();
  await answer(page, 'OK');
  await expect(total(page)).toHaveText('60');

  await page.locator('#lnkInventoryCountNotes').click();
  await page.locator('#txtInventoryCountNotes').fill('Top shelf');
  await endApp(page);
  await enter(page);
  await openCount(page);
  await company.reply({ service: 'postInventoryCountWarehouse', times: 2 });
  await company.reply({ service: 'postInventoryCountWarehouse', delay: 600 });
  await commit(page);
  await expect.poll(() => company.requests('postInventoryCountWarehouse')).toHaveLength(3);
  await page.close();

  const again = await context.newPage();
  await again.goto('/');
  await enter(again);
  await expect(dialog(again)).toContainText('The server has not confirmed the whole count.');
  await answer(again, 'OK');
  await openCount(again);
  await expect(total(again)).toHaveText('60');
  await again.locator('#lnkDeleteAllWarehouseEntries').click();
  await expect(dialog(again)).toContainText('The server may still count some of them.');
  await answer(again, 'Cancel');
  const before = (await sentLots(company)).slice(0, 50);
  await commit(again);
  await expect(toast(again, ': 10')).toBeVisible();
  const requests = await company.requests('postInventoryCountWarehouse');
  expect(requests.at(-1)?.parameters.notes).toBe('Top shelf');
  const lots = [...before, ...(await sentLots(company)).slice(-10)];
  expect(lots).toEqual(Array.from({ length: 60 }, (_, index) => `L${index}`));
  await expect(again.locator('.counted').first()).toContainText('Committed: Yes');
  await again.locator('.counted button').first().click();
  await again.locator('#lnkDeleteSingleWarehouseEntry').click();
  await expect(dialog(again)).toContainText('The server still counts it');
});

test('tells a user who has not committed a count that only Commit sends it', async ({ page }) => {
  await openCount(page);
  await scan(page, barcode(1, 'L1'));
  await expect(total(page)).toHaveText('1');
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(
    toast(page, '1 not committed yet. To send the count, tap Commit on the count page.'),
  ).toBeVisible();
  await page.locator('.page.current .row').first().click();
  await page.getByRole('button', { name: 'Submit', exact: true }).click();
  const hint = page.locator('.answer', { hasText: 'To send the count, tap Commit on the count page.' });
  await expect(hint).toBeVisible();
  await expect(total(page)).toHaveText('1');
  await commit(page);
  await expect(toast(page, 'sync to server: 1')).toBeVisible();
  expect(await toast(page, 'not committed yet').count()).toBe(0);
  await expect(hint).toHaveCount(0);
});

test('tells the user which earlier lots to check if the catalog number of a lot is missing', async ({
  page,
}) => {
  await page.evaluate(() => localStorage.setItem('lotIsScannedFirst', 'true'));
  await openCount(page);
  const [first = '', second = ''] = items.map(({ catNum }) => catNum);
  for (const text of [']C110LOT1', first, ']C110LOT2', ']C110LOT3', second, ']C110LOT4']) {
    await scan(page, text);
  }
  await expect(page.locator('.answer.refusal')).toHaveText(
    'LOT2 was not added: its catalog number is missing.',
  );
  await expect(total(page)).toHaveText('2');
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(dialog(page)).toContainText(/LOT4 was not added.*LOT1.*LOT3/s);
});

test('keeps showing refused scans, and accepts scans while a count is being committed', async ({
  page,
  company,
}) => {
  await openCount(page);
  await page.locator('#btnInventoryCountWarehouseSubmit').click();
  await scan(page, barcode(2));
  await scan(page, '0100999999999993');
  await expect(page.locator('.answer.refusal')).toContainText('2053');
  await scan(page, 'TOO-LONG-FOR-A-NUMBER-1');
  await scan(page, 'L1');
  await expect(page.locator('.refusal').first()).toContainText('TOO-LONG');
  // The refused scan is still shown after the user has left the page.
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await page.locator('#inventoryCountWarehouse .row').first().click();
  await expect(page.locator('.refusal').first()).toContainText('TOO-LONG');
  await expect(total(page)).toHaveText('1');

  const failure = page.locator('.answer', { hasText: 'Could not commit your items' });
  await company.reply({ service: 'postInventoryCountWarehouse', status: 500 });
  await commit(page);
  await expect(failure.locator('small')).toHaveText('2038');
  await company.reply({ service: 'postInventoryCountWarehouse', delay: 1 });
  await commit(page);
  await expect(commitButton(page)).toBeDisabled();
  await scan(page, barcode(3));
  // The result of the commit must not interrupt a scan.
  await page.keyboard.type(barcode(4).slice(0, 20));
  await expect(toast(page, ': 1')).toBeVisible();
  await scan(page, barcode(4).slice(20));
  await expect(failure).toHaveCount(0);
  await expect(page.locator('#txtInventoryCountWarehouseCatalog')).toHaveValue('');
  await expect(total(page)).toHaveText('3');
  await expect(page.locator('.counted').first()).toContainText('Committed: No');

  const body = { status: 3, createdDate: '2030-05-01T10:00:00Z' };
  await company.reply({ service: 'getInventoryCountStatus', body, delay: 2 });
  await commit(page);
  // The Enter that ends this scan must not answer the question.
  await page.keyboard.type(barcode(5));
  await expect(dialog(page)).toContainText('2030');
  await page.keyboard.press('Enter');
  await page.locator('#setCommit1').click();
  await expect(toast(page, ': 2')).toBeVisible();
  await expect(page.locator('#txtInventoryCountWarehouseCatalog')).toHaveValue('');
  await expect(total(page)).toHaveText('2');
});

/** Taps Commit, and returns the request with the counted units before the server receives it. */
async function commitAndHold(page: Page): Promise<Route> {
  const held = new Promise<Route>((resolve) => {
    void page.route('**', (route) => {
      const request = new URLSearchParams(route.request().postData() ?? '').get('data');
      return request?.includes('||L1||') ? resolve(route) : route.fallback();
    });
  });
  await commit(page);
  return held;
}

async function timeOut(page: Page): Promise<void> {
  await page.clock.runFor(31 * 60_000);
  await expect(dialog(page)).toContainText('1049');
  await answer(page, 'OK');
  await expectPage(page, 'login');
}

/** What happens after a tap on Commit. Afterwards, the sign-in page is open. */
const interruptions: Record<string, (page: Page, company: CompanyControl) => Promise<unknown>> = {
  'the connection breaks after a time-out': async (page) => {
    const request = await commitAndHold(page);
    await timeOut(page);
    await request.abort();
  },
  'the phone ends the app before the answer arrives': async (page) => {
    const request = await commitAndHold(page);
    await request.fetch();
    await endApp(page);
  },
  'a time-out closes the question about a closed batch': async (page, company) => {
    const service = 'postInventoryCountWarehouse';
    await company.reply({ service });
    await company.reply({ service, status: 500 });
    await commit(page);
    await page.locator('.answer', { hasText: '2038' }).click();
    const body = { status: 3, createdDate: '2030-05-01T10:00:00Z' };
    await company.reply({ service: 'getInventoryCountStatus', body });
    await commit(page);
    await expect(dialog(page)).toContainText('2030');
    await timeOut(page);
  },
};

for (const [what, interrupt] of Object.entries(interruptions)) {
  test(`tells the user at the next sign-in that a count is not confirmed if ${what}`, async ({
    page,
    company,
  }) => {
    await openCount(page);
    const place = (await page.locator('.page.current h1').textContent()) ?? '';
    for (const index of [1, 2]) await scan(page, barcode(index));
    await expect(total(page)).toHaveText('2');
    await interrupt(page, company);
    await page.unrouteAll();

    await enter(page);
    await expect(dialog(page)).toContainText(`${place}: The server has not confirmed the whole count.`);
    await answer(page, 'OK');
    await openCount(page);
    await commit(page);
    await expect(toast(page, ': 2')).toBeVisible();
    const batches = await (await page.request.get('/dev/countBatches')).json();
    const lines = Object.values<{ lines: readonly string[] }>(batches).flatMap((batch) => batch.lines);
    expect(lines.map((line) => line.split('||')[2])).toEqual(['L1', 'L2']);
    await page.locator('#backBtnInventoryCountWarehouse_newEntry').click();
    await page.locator('#backBtnInventoryCountWarehouse').click();
    await page.locator('#btnLogout').click();
    await enter(page);
    await expectPage(page, 'home');
    await expect(dialog(page)).toHaveCount(0);
  });
}

test.describe('if the user adds a typed unit while leaving the count', () => {
  const typeUnit = async (page: Page) => {
    await scan(page, barcode(1));
    await expect(total(page)).toHaveText('1');
    await page.keyboard.type(items[2]?.catNum ?? '');
    await page.locator('#txtInventoryCountWarehouseLotCode').fill('L9');
  };
  const leave = async (page: Page) => {
    await page.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(dialog(page)).toContainText('L9');
    await answer(page, 'Yes');
  };
  const warning = '1 not committed yet. To send the count, tap Commit';

  test('reports the unit as unsent after a commit', async ({ page }) => {
    await openCount(page);
    await typeUnit(page);
    await commit(page);
    await expect(toast(page, ': 1')).toBeVisible();
    await leave(page);
    await expect(toast(page, warning)).toBeVisible();
  });

  test('reports the unit as unsent when a slow commit has ended', async ({ page }) => {
    await openCount(page);
    await typeUnit(page);
    const request = await commitAndHold(page);
    // After a minute, the app removes the overlay.
    await page.clock.runFor(60_000);
    await expect(dialog(page)).toContainText('The count is still being sent.');
    await answer(page, 'OK');
    await leave(page);
    await expect(toast(page, 'L9')).toBeVisible();
    await expect(toast(page, warning)).toHaveCount(0);
    await request.continue();
    await expect(dialog(page)).toContainText(/Inventory count sync to server: 1/);
    await answer(page, 'OK');
    await expect(toast(page, warning)).toBeVisible();
  });

  test('names the unit at the next sign-in if the phone closes the app before the user answers', async ({
    page,
  }) => {
    await openCount(page);
    await typeUnit(page);
    await page.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(dialog(page)).toContainText('L9');
    await endApp(page);
    await enter(page);
    await expect(dialog(page)).toContainText('L9 was typed, but not added');
  });
});

test.describe('if the customer counts the stock of hospitals', () => {
  test.use({ baseURL: process.env.TRELVO_SOURCE_URL ?? '' });

  test('adds up equal units, and lets the user correct, commit and delete them', async ({ page }) => {
    await page.evaluate(async () => {
      const { app } = await import('../../src/bl/settings/app.ts');
      app.customerSettings.inventoryScanWarehouse = false;
    });
    await openCount(page, 'inventoryCount');
    for (const lot of ['B', 'A', 'A']) await scan(page, barcode(1, lot));
    await expect(page.locator('.answer')).toContainText('Lot Code A, now \u00D72');
    await expect(total(page)).toHaveText('3');
    await page.locator('.counted button').first().click();
    await expect(page.locator('#lblInventoryCountQuantity')).toHaveValue('2');
    await page.locator('#lblInventoryCountLotCode').fill('c/1');
    await page.locator('#saveInventoryCatalog').click();
    await expect(page.locator('.counted', { hasText: 'C/1' })).toHaveCount(2);
    await commit(page);
    await expect(toast(page, ': 2')).toBeVisible();
    await page.locator('#lnkDeleteAllEntries').click();
    await answer(page, 'OK');
    await expect(total(page)).toHaveText('0');
  });
});
