import type { Page } from '@playwright/test';
import dayjs from 'dayjs';
import {
  answer,
  chooseDay,
  dialog,
  endApp,
  enter,
  expect,
  expectPage,
  setHidden,
  signInWithData,
  test,
} from './fixtures.ts';

const date = dayjs().add(1, 'month').date(12);

const value = (page: Page, field: string) => page.locator(`#lblCaseDetailList${field}`);

async function choose(page: Page, field: string, name: string): Promise<void> {
  await page.locator(`#caseDetailList${field}`).click();
  await page
    .locator(`#ulCaseDetailList${field}`)
    .getByText(new RegExp(`^${name}`))
    .click();
  await expectPage(page, 'caseDetailList');
  await expect(value(page, field)).toHaveText(name);
}

async function chooseTime(page: Page): Promise<void> {
  await page.locator('#caseDetailListSurgeryDate').click();
  await chooseDay(page, date);
  await page.locator('#caseDetailListSurgeryTime').click();
  await page.locator('#timePicker').getByText('07:30 AM').click();
}

async function enterCase(page: Page): Promise<void> {
  await page.locator('#btnPostACase').click();
  await page.locator('#lbl_loaner_case').click();
  await chooseTime(page);
  await choose(page, 'Hospital', 'Port Ellery General Hospital');
  await choose(page, 'Physician', 'Quist, Nnamdi');
  await choose(page, 'Procedure', 'Total Knee Replacement');
}

async function save(page: Page, next: 'PostOther' | 'ViewCases'): Promise<void> {
  await page.locator('#btnCaseDetailListSavePostACase').click();
  await page.locator(`#btnCaseDetailListSaveAnd${next}`).click();
}

test('posts a new case, and begins the next case with the same hospital and physician', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await enterCase(page);
  await save(page, 'PostOther');
  await expectPage(page, 'postACase');
  await expect(page.locator('.toast')).toContainText('posted successfully');
  const [sent] = await company.requests('updateCaseHeaderNewV2');
  expect(sent?.parameters).toMatchObject({
    caseID: '1000',
    caseStatusID: '1',
    procDateTime: date.format('YYYY||MM||DD||07||30'),
    procTypeID: '501',
    isConfirmed: 'true',
  });

  await page.locator('#lbl_consignment').click();
  await expect(value(page, 'Physician')).toHaveText('Quist, Nnamdi');
  await expect(value(page, 'SurgeryTime')).toBeEmpty();
  // This hospital's branch has other physicians and procedures.
  await choose(page, 'Hospital', 'Harlan Springs Memorial');
  await expect(value(page, 'Physician')).toBeEmpty();
  await expect(value(page, 'Procedure')).toBeEmpty();
  await page.locator('#btnCaseDetailListBack').click();
  await expect(dialog(page)).toContainText('Any changes will be lost');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await expect(page.locator('[data-case="900002"]')).toBeVisible();
});

test('tells the user both case numbers if a case was posted twice, because the browser has sent the request again', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await enterCase(page);
  await company.reply({ service: 'updateCaseHeaderNewV2', drop: 'unseen' });
  await save(page, 'ViewCases');
  await expect(dialog(page)).toContainText(/Cases \d+ and \d+ look the same/);
  expect(await company.requests('updateCaseHeaderNewV2')).toHaveLength(2);
});

test('requires the same fields in Off-line mode, and stores one case if the user taps twice', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnSettings').click();
  await page.locator('#settings .btnOffline').click();
  await page.locator('#settings .back').click();
  await page.locator('#btnPostACase').click();
  await page.locator('#lbl_loaner_case').click();
  await chooseTime(page);
  await save(page, 'ViewCases');
  await expect(dialog(page)).toContainText('Please select Hospital.');
  await answer(page, 'OK');
  await choose(page, 'Hospital', 'Port Ellery General Hospital');
  await choose(page, 'Physician', 'Quist, Nnamdi');
  await choose(page, 'Procedure', 'Total Knee Replacement');
  await page.locator('#btnCaseDetailListSavePostACase').click();
  await page.locator('#btnCaseDetailListSaveAndViewCases').dblclick();
  await expect(dialog(page)).toContainText('1002');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await expect(page.locator('[data-case="1000"]')).toBeVisible();
  await expect(page.locator('[data-case="1001"]')).toHaveCount(0);
  expect(await company.requests('updateCaseHeaderNewV2')).toEqual([]);
});

test('stores a new case if only a guest network answers, and posts it at the next Case Sync', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await enterCase(page);
  await company.reply({
    service: 'checkCaseEntityAvailability',
    text: '<html>Sign in to the network</html>',
  });
  await save(page, 'ViewCases');
  await expect(dialog(page)).toContainText('Case has been saved locally');
  await answer(page, 'OK');
  await expectPage(page, 'caseView');
  await expect(page.locator('[data-case="1000"]')).toBeVisible();
  expect(await company.requests('updateCaseHeaderNewV2')).toEqual([]);

  await page.locator('#caseView .back').click();
  await page.locator('#btnManualSync').click();
  await expect.poll(() => company.requests('updateCaseHeaderNewV2')).toHaveLength(1);
});

test('posts a copied case on the day that the server proposes if kits are missing', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2103"]').click();
  await expectPage(page, 'caseDetailList');
  const content = page.locator('#caseDetailListScrollWrapper');
  const top = () => content.evaluate((element) => element.scrollTop);
  await content.evaluate((element) => element.scrollTo(0, 500));
  await page.locator('#btnCopyCase').click();
  await page.locator('#lbl_loaner_case').click();
  await expect(page.locator('#caseDetailList .caseBar')).toContainText('Case # 0');
  expect(await top()).toBe(0);
  await chooseTime(page);
  await company.reply({ service: 'checkKitsATPService', body: [{ productSystemId: 412, promised: 0 }] });
  await page.locator('#btnAvailability').click();
  const popup = page.locator('#availabilityModalContent');
  await expect(popup.locator('#atpMessage td')).toHaveText(['Talvia Acetabular Cup', '1', '0']);
  await expect(page.locator('#caseDetailList .caseBar')).toContainText('Case # 0 *');
  await company.reply({ service: 'getAdjustedSurgeryDateTime', status: 502 });
  await page.locator('#btnNextAvailability').click();
  await expect(dialog(page)).toContainText('1021');
  await answer(page, 'OK');
  await page.locator('#btnNextAvailability').click();
  await expect(popup).toContainText('All Kits are available');
  // Change the time after the kit check. The result disappears, because the server has not checked the new time.
  await content.evaluate((element) => element.scrollTo(0, 500));
  await popup.locator('#inputSurgeryDateTime button').last().click();
  await page.locator('dialog .picker button[value="09:30"]').click();
  await expect(popup).not.toContainText('All Kits are available');
  await page.locator('#btnNextAvailability').click();
  await expectPage(page, 'caseView');
  await expect(page.locator('.toast')).toContainText('Case #900002 posted successfully');
  const sent = await company.requests('updateCaseHeaderNewV2');
  expect(sent.map(({ parameters }) => [parameters.caseID, parameters.isConfirmed])).toEqual([
    ['1000', 'false'],
    ['900002', 'true'],
  ]);
  expect(String(sent[1]?.parameters.procDateTime) > date.format('YYYY||MM||DD||09||30')).toBe(true);
  expect(sent[1]?.parameters.procDateTime).toMatch(/09\|\|30$/);
  await page.locator('[data-case="2103"]').click();
  await expectPage(page, 'caseDetailList');
  expect(await top()).toBe(0);
});

test('tells the user which time they had chosen after a kit check when the phone closed the app', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2103"]').click();
  await page.locator('#btnCopyCase').click();
  await page.locator('#lbl_loaner_case').click();
  await chooseTime(page);
  await company.reply({ service: 'checkKitsATPService', body: [] });
  await page.locator('#btnAvailability').click();
  await page.locator('#inputSurgeryDateTime button').last().click();
  await page.locator('dialog .picker button[value="09:30"]').click();
  await endApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText(
    /Please enter again what is missing:.*New case: Surgery Datetime: .*09:30 AM/s,
  );
});

test('does not send a case if the user is signed out while a kit check is running', async ({
  page,
  company,
}) => {
  await page.clock.install();
  await signInWithData(page);
  await page.locator('#btnCaseView').click();
  await page.locator('[data-case="2103"]').click();
  await page.locator('#btnCopyCase').click();
  await page.locator('#lbl_loaner_case').click();
  await chooseTime(page);
  const service = 'checkCaseEntityAvailability';
  await company.reply({ service, delay: 4 });
  const answered = page.waitForResponse((response) =>
    (response.request().postData() ?? '').includes(service),
  );
  await page.locator('#btnAvailability').click();
  await expect.poll(() => company.requests(service)).toHaveLength(1);
  await setHidden(page, true);
  await page.clock.setSystemTime(await page.evaluate(() => Date.now() + 45 * 60_000));
  await setHidden(page, false);
  await page.clock.runFor(1500);
  await expectPage(page, 'login');
  await answered;
  await page.waitForTimeout(1000);
  expect(await company.requests('updateCaseHeaderNewV2')).toEqual([]);
});

test('lets the user leave a running search in the physician registry, and adds the physician who is found', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnPostACase').click();
  await page.locator('#lbl_loaner_case').click();
  const search = async () => {
    await page.locator('#caseDetailListPhysician').click();
    await page.locator('#btnOpenAddNewPhysician').click();
    // Phones type a curly apostrophe, and a space after a suggested word.
    await page.locator('#txt_PLastName').fill('o\u2019dell ');
    await page.locator('#btnOpenAddNewPhysicianSearch').click();
  };
  await company.reply({ service: 'getNPIData', delay: 1, status: 500 });
  await search();
  await page.locator('#btnCaseDetailListPhysicianBack').click();
  await expectPage(page, 'caseDetailList');
  await page.waitForResponse((response) => (response.request().postData() ?? '').includes('getNPIData'));
  await search();
  await page.locator('#ulPhysicianNPPESResults').getByText("O'Dell, Rónán").click();
  await expectPage(page, 'caseDetailList');
  await expect(value(page, 'Physician')).toHaveText("O'Dell, Rónán");
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});
