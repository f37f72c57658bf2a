import type { Page } from '@playwright/test';
import {
  answer,
  chooseCustomer,
  dialog,
  enter,
  expect,
  expectHomeAfterDownload,
  expectPage,
  openApp,
  signIn,
  signInAndDownload,
  test,
} from './fixtures.ts';

const localData = 'settings_localStorage_info';

async function openLocalData(page: Page): Promise<void> {
  await page.locator('#btnSettings').click();
  await page.locator('#btnSettingsLocalStorage').click();
  await expectPage(page, localData);
}

const expectDownloadEnded = (page: Page) =>
  expect(page.locator('#btnSettingsDownloadSelected')).not.toHaveClass(/spinning/, { timeout: 20_000 });

test('downloads every list at the first sign-in, and later only the lists that the user selects', async ({
  page,
  company,
}) => {
  await signInAndDownload(page);
  expect(await company.requests('getUserCatalogV4')).toHaveLength(1);
  await openLocalData(page);
  await expectDownloadEnded(page);
  await expect(page.locator('#lblInventoryItems')).toHaveText('500/500');
  await expect(page.locator('.listItemSelected')).toHaveCount(0);
  expect(await company.requests('getUserCatalogV4')).toHaveLength(1);

  await page.locator('#downloadItemCatalog').click();
  await page.locator('#btnSettingsDownloadSelected').click();
  await expectPage(page, 'settings');
  expect(await company.requests('getUserCatalogV4')).toHaveLength(2);
});

test('reports a list that cannot be downloaded, and downloads it at the next sign-in', async ({
  page,
  company,
}) => {
  await openApp(page);
  await chooseCustomer(page);
  await company.reply({ service: 'getUserCatalogGtinsV4', drop: true });
  await company.reply({ service: 'getHospitalsV4', delay: 4 });
  await enter(page);
  await expect(dialog(page)).toContainText('1129');
  await answer(page, 'OK');
  await page.locator('#backBtnSettings_localStorage_info').click();
  await expect(dialog(page)).toContainText('2008');
  await answer(page, 'OK');
  await expectDownloadEnded(page);
  await expect(page.locator('.listItemSelected')).toHaveId('downloadItemGtins');

  await openApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText('1146');
  await answer(page, 'OK');
  await expectHomeAfterDownload(page);
  expect(await company.requests('getUserCatalogGtinsV4')).toHaveLength(2);
  expect(await company.requests('getUserCatalogV4')).toHaveLength(1);
});

test('lets the user leave a download that gets no answer, and repeats it after the next sign-in', async ({
  page,
  company,
}) => {
  await page.clock.install();
  await openApp(page);
  await chooseCustomer(page);
  await company.reply({ service: 'getHospitalsV4', delay: 600 });
  await enter(page);
  await expectPage(page, localData);
  await expect(page.locator('[data-state="done"]')).toHaveCount(22);
  const back = page.locator('#backBtnSettings_localStorage_info');
  await back.click();
  await expect(dialog(page)).toContainText('2008');
  await answer(page, 'OK');
  await page.clock.runFor(31_000);
  await back.click();
  await expect(dialog(page)).toContainText('Lists not loaded');
  await answer(page, 'OK');
  await expectPage(page, 'home');
  await page.locator('#btnLogout').click();
  await enter(page);
  await expect(dialog(page)).toContainText('1146');
  await answer(page, 'OK');
  await expect.poll(() => company.requests('getHospitalsV4')).toHaveLength(2);
});

test('waits at a sign-in for a download that is still running, and then downloads the rest', async ({
  page,
  company,
}) => {
  await page.clock.install();
  await openApp(page);
  await chooseCustomer(page);
  await company.reply({ service: 'getHospitalsV4', delay: 8 });
  await enter(page);
  await expect.poll(() => company.requests('getHospitalsV4')).toHaveLength(1);
  // Tell only the app that the network is lost, so that the download continues.
  await page.evaluate(() => {
    Object.defineProperty(navigator, 'onLine', { configurable: true, value: false });
    window.dispatchEvent(new Event('offline'));
  });
  await page.clock.runFor(5000);
  await answer(page, 'OK');
  await page.evaluate(() => Reflect.deleteProperty(navigator, 'onLine'));
  await enter(page);
  await expect(dialog(page)).toContainText('1146');
  await answer(page, 'OK');
  await expectHomeAfterDownload(page);
  expect(await company.requests('getHospitalsV4')).toHaveLength(1);
  // Cases are downloaded again, because their number does not show whether a case has changed.
  expect(await company.requests('getCaseService')).toHaveLength(2);
});

test('does not return to the local data page if the server answers after the user has left it', async ({
  page,
  company,
}) => {
  await signIn(page);
  await page.locator('#btnSettings').click();
  await company.reply({ service: 'getDownloadCountsV4', delay: 1, status: 500 });
  await page.locator('#btnSettingsLocalStorage').click();
  await expectPage(page, localData);
  await page.locator('#backBtnSettings_localStorage_info').click();
  await expectPage(page, 'settings');
  await page.waitForResponse((response) =>
    (response.request().postData() ?? '').includes('getDownloadCountsV4'),
  );
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await page.locator('#btnSettingsLocalStorage').click();
  await expectPage(page, localData);
  await expect.poll(() => company.requests('getProdSystemCatsV4')).toHaveLength(1);
});

test('refuses to download data in Off-line mode, and downloads all data again in On-line mode', async ({
  page,
}) => {
  await signIn(page);
  await page.locator('#btnSettings').click();
  await expect(page.locator('#lblSettingsCustomer')).toHaveText('north');
  await expect(page.locator('#lblSettingsUserName')).toHaveText('rep7');
  await page.locator('#settings .btnOffline').click();
  for (const [control, number] of [
    ['btn_reset_lang', '2014'],
    ['lnkSettingsResetEverythingThenSync', '2084'],
  ]) {
    await page.locator(`#${control}`).click();
    await expect(dialog(page)).toContainText(number ?? '');
    await answer(page, 'OK');
  }
  await page.locator('#btnSettingsLocalStorage').click();
  await page.locator('#btnSettingsDownloadSelected').click();
  await expect(dialog(page)).toContainText('1089');
  await answer(page, 'OK');
  await page.locator('#backBtnSettings_localStorage_info').click();
  await page.locator('#settings .btnOnline').click();

  await page.locator('#lnkSettingsResetEverythingThenSync').click();
  await expectPage(page, localData);
  await expectHomeAfterDownload(page);
});

test("loads the user's new language without signing the user out", async ({ page, company }) => {
  await signIn(page);
  await company.change('user', { user: 'rep7', language: 'en', country: '', variant: '' });
  await page.locator('#btnSettings').click();
  await page.locator('#btn_reset_lang').click();
  await expectPage(page, 'home');
  await expect(page.locator('#txtPassword')).toHaveValue('');
  const locale = await page.evaluate(() => JSON.parse(localStorage.getItem('currentSession') ?? '{}').locale);
  expect(locale).toBe('en');
});
