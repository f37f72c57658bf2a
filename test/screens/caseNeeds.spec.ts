import type { Page } from '@playwright/test';
import dayjs from 'dayjs';
import { answer, chooseDay, dialog, expect, expectPage, signInWithData, test } from './fixtures.ts';

const date = dayjs().add(1, 'month').date(12);

async function choose(page: Page, field: string, name: string): Promise<void> {
  await page.locator(`#caseDetailList${field}`).click();
  await page.locator(`#ulCaseDetailList${field}`).getByText(name).click();
  await expectPage(page, 'caseDetailList');
}

async function beginHip(page: Page): Promise<void> {
  await page.locator('#btnPostACase').click();
  await page.locator('#lbl_loaner_case').click();
  await page.locator('#caseDetailListSurgeryDate').click();
  await chooseDay(page, date);
  await page.locator('#caseDetailListSurgeryTime').click();
  await page.locator('#timePicker').getByText('07:30 AM').click();
  await choose(page, 'Hospital', 'Port Ellery General Hospital');
  await choose(page, 'Physician', 'Abernathy-Castellanos');
  await choose(page, 'Procedure', 'Total Hip Replacement');
}

const back = (page: Page) => page.locator('.page.current .back').click();
const count = (page: Page) => page.locator('#lblCaseDetailListProductSystemCategory');

test('sends the requested kits, items and loaner kits, and begins the next case without any requests', async ({
  page,
  company,
}) => {
  test.slow();
  await signInWithData(page);
  await beginHip(page);
  await page.locator('#caseDetailListProductSystemCategory').click();
  await page.locator('#liPreferenceNameId').click();
  await page.locator('#ulPreferenceNameDisplay').getByText('Hip, Port Ellery').click();
  await expectPage(page, 'caseDetailList_productsSystemsCategory');
  await expect(page.locator('#liPreferenceNameId')).toContainText('Hip, Port Ellery');
  await expect(page.locator('#totalSelectedProductSystems')).toHaveText('(2)');

  await page.locator('#productCategory302').click();
  await page.locator('#btn_showitems_411').click();
  await expectPage(page, 'caseDetailList_productsSystems_showItems');
  await expect(page.locator('#ulMainShowItemns')).toContainText('Morrowby Hip Stem');
  await back(page);
  await page.locator('#btn_productquantity_411').selectOption('3');
  await back(page);
  await expect(page.locator('#totalSelectedProductSystems')).toHaveText('(4)');
  await expect(page.locator('#liPreferenceNameId')).toContainText('- Select -');

  await page.locator('#li_request_inventory_items').click();
  await page.locator('#txt_catnum_request_inventory').fill('70000');
  await page.getByRole('button', { name: /^700001/ }).click();
  await page.getByRole('button', { name: /^700002/ }).click();
  await expect(page.locator('.page.current .inventoryCartCount')).toHaveText('2');
  await back(page);
  await page.locator('#li_request_inventory_items').click();
  await expect(page.locator('#txt_catnum_request_inventory')).toHaveValue('');
  await expect(page.locator('#case_requested_inventory_items .pullStrip')).toHaveCount(0);
  await back(page);

  await page.locator('#liTotalSelectedProductSystems').click();
  await page.locator('#loanerBankSystem412').click();
  await page.locator('#btnLBshipTo').click();
  await page.locator('#caseDetailList_LB_shipLocations li').nth(1).click();
  await page.locator('#btnLBshipVia').click();
  await page.locator('#caseDetailList_LB_shipMethods li').first().click();
  await page.locator('#LBarriveBy').click();
  await chooseDay(page, dayjs());
  await page.locator('#txtAttention').fill('Ruth');
  await back(page);
  await expectPage(page, 'caseDetailList_productsSystemsCategory');
  await back(page);
  await expect(count(page)).toHaveText('(4)');
  await post(page);
  await expectPage(page, 'caseView');

  const [sent] = await company.requests('updateCaseHeaderNewV2');
  expect(sent?.parameters).toMatchObject({
    productSystems: '411||null||302||3~~412||null||302||1',
    inventoryItemIds: [10186, 1, 10187, 1],
    physicianPreferenceId: '0',
  });
  const [request] = await company.requests('addLoanerBankRequest');
  expect(request?.parameters).toMatchObject({ attention: 'Ruth', productSystemIds: '412' });

  await back(page);
  await beginHip(page);
  await expect(count(page)).toHaveText('(0)');
  await page.locator('#caseDetailListProductSystemCategory').click();
  await expect(page.locator('#span_request_inventory_items')).toHaveText('(0)');
  await page.locator('#liTotalSelectedProductSystems').click();
  await expect(page.locator('#txtAttention')).toHaveValue('');
});

test('asks for another arrival day before it posts a case whose kits would arrive after the surgery', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await beginHip(page);
  await page.locator('#caseDetailListProductSystemCategory').click();
  await page.locator('#localArriveBy').click();
  await chooseDay(page, date.subtract(1, 'day'));
  await back(page);
  await page.locator('#caseDetailListSurgeryDate').click();
  await chooseDay(page, date.subtract(3, 'day'));
  await post(page);
  await expect(dialog(page)).toContainText('is not possible for this surgery');
  await answer(page, 'OK');
  await chooseDay(page, date.subtract(4, 'day'));
  await expectPage(page, 'caseView');
  const [sent] = await company.requests('addCaseShippingInstructions');
  expect(sent?.parameters.arriveByDate).toBe(date.subtract(4, 'day').format('YYYY||MM||DD||00||00'));
});

/** Requests a product system from a loaner bank, and ships it to an address that only this hospital has. */
async function askLoanerBank(page: Page): Promise<void> {
  await page.locator('#caseDetailListProductSystemCategory').click();
  await page.locator('#productCategory302').click();
  await page.locator('#btn_select_411').click();
  await back(page);
  await page.locator('#liTotalSelectedProductSystems').click();
  await page.locator('#loanerBankSystem411').click();
  await page.locator('#btnLBshipTo').click();
  await page.getByText('Port Ellery General Hospital, operating theatre').click();
  await page.locator('#btnLBshipVia').click();
  await page.locator('#caseDetailList_LB_shipMethods li').first().click();
  await page.locator('#LBarriveBy').click();
  await chooseDay(page, dayjs());
  await page.locator('#txtAttention').fill('Ruth');
  await back(page);
  await back(page);
}

async function post(page: Page): Promise<void> {
  await page.locator('#btnCaseDetailListSavePostACase').click();
  await page.locator('#btnCaseDetailListSaveAndViewCases').click();
}

test('clears the address of a loaner request if the user changes the hospital, and asks for a new address', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await beginHip(page);
  await askLoanerBank(page);
  await choose(page, 'Hospital', 'St. Aurelia');
  await expect(dialog(page)).toContainText('Ship To: Port Ellery General Hospital, operating theatre');
  await answer(page, 'OK');
  await expect(count(page)).toHaveText('(1)');

  await post(page);
  await expect(dialog(page)).toContainText('shipping information is required');
  await answer(page, 'OK');
  await page.locator('#btnLBshipTo').click();
  await page.locator('#caseDetailList_LB_shipLocations').getByText('St. Aurelia').first().click();
  await back(page);
  await post(page);
  await expectPage(page, 'caseView');
  const [request] = await company.requests('addLoanerBankRequest');
  expect(request?.parameters).toMatchObject({ attention: 'Ruth', productSystemIds: '411' });
});

test('tells the user that a cancelled loaner request is not sent, before the case can be posted', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await beginHip(page);
  await askLoanerBank(page);
  await choose(page, 'Hospital', 'St. Aurelia');
  await answer(page, 'OK');
  await post(page);
  await answer(page, 'Cancel');
  await expect(dialog(page)).toContainText('no loaner kits are requested now');
  await answer(page, 'OK');
  await expectPage(page, 'caseDetailList');
  expect(await company.requests('updateCaseHeaderNewV2')).toEqual([]);
  await post(page);
  await expectPage(page, 'caseView');
  expect(await company.requests('addLoanerBankRequest')).toEqual([]);
});
