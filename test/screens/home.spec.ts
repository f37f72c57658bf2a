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
  signInWithData,
  test,
} from './fixtures.ts';

const loadingPage = 'loadingCaseFromTheServer';

test('at a sign-in, downloads only what has changed on the server, and shows what is being loaded', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await expect(page.locator('#homeUser')).toHaveText('Maya Vandermeulen');
  await expect(page.locator('#home .customerFooter')).toHaveText('north');
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');

  const before = (await company.requests()).length;
  await company.reply({ service: 'getSalesRepsV4', delay: 0.5 });
  await company.reply({ service: 'getCaseTimestamps', delay: 0.5 });
  await company.reply({ service: 'getKitItemsV4', delay: 0.5 });
  await enter(page);
  await expect(page.locator('#lbl_loading_cases')).toHaveText('Loading sales rep data from the server');
  await expect(page.locator('#lbl_loading_cases')).toHaveText('Loading Cases from the server');
  await expect(page.locator(`#${loadingPage} .loadingProgress`)).toHaveText('Updating case kits');
  await expectPage(page, 'home');
  const services = (await company.requests()).slice(before).map(({ service }) => service);
  expect(services).not.toContain('getCaseService');
  expect(services).not.toContain('getHospitalsV4');
});

test('downloads changed cases when the user taps Case Sync on the home page', async ({ page, company }) => {
  await signInWithData(page);
  expect(await company.requests('getCaseService')).toHaveLength(0);
  await company.change('touchCase', { caseId: 2101 });
  await page.locator('#btnManualSync').click();
  await expectPage(page, 'manualSync');
  await expectPage(page, 'home');
  expect(await company.requests('getCaseService')).toHaveLength(1);

  await company.reply({ service: 'getCaseTimestamps', status: 500 });
  await page.locator('#btnManualSync').click();
  await expect(dialog(page)).toContainText('1074');
  await answer(page, 'OK');
  await expectPage(page, 'home');
});

test('continues an interrupted download at the next sign-in', async ({ page, company }) => {
  await openApp(page);
  await chooseCustomer(page);
  await company.reply({ service: 'getUserCatalogV4', delay: 5 });
  await enter(page);
  await expect.poll(async () => (await company.requests('getUserCatalogV4')).length).toBe(1);
  await openApp(page);
  await enter(page);
  await expect(dialog(page)).toContainText('1146');
  await answer(page, 'OK');
  await expectHomeAfterDownload(page);
});

test('opens the home page with the stored cases if the network is lost while cases are loading', async ({
  page,
  context,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnLogout').click();
  await page.clock.install();
  await company.reply({ service: 'getCaseTimestamps', delay: 2 });
  await enter(page);
  await expect.poll(async () => (await company.requests('getCaseTimestamps')).length).toBe(2);
  await expectPage(page, loadingPage);
  await context.setOffline(true);
  await expect(dialog(page)).toContainText('currently not connected to the network');
  await page.clock.runFor(6000);
  await answer(page, 'OK');
  await expectPage(page, 'home');
  await page.clock.runFor(6000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('downloads the cases and shows message 1113 if the list of representatives cannot be loaded', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  await page.locator('#btnLogout').click();
  const before = (await company.requests('getCaseTimestamps')).length;
  await company.reply({ service: 'getSalesRepsV4', status: 500 });
  await enter(page);
  await expect(dialog(page)).toContainText('1113');
  await expectPage(page, 'home');
  expect(await company.requests('getCaseTimestamps')).toHaveLength(before + 1);
});

test('lets the user leave Case Sync if the server does not answer', async ({ page, company }) => {
  await page.clock.install();
  await signIn(page);
  await company.reply({ service: 'getSalesRepsV4', delay: 20 });
  await page.locator('#btnManualSync').click();
  await expectPage(page, 'manualSync');
  await expect(page.locator('#backBtn_manualSync')).toBeHidden();
  await page.clock.runFor(11_000);
  await expect(page.locator('#manualSync .activityTimeout')).toBeVisible();
  await page.locator('#backBtn_manualSync').click();
  await expectPage(page, 'home');
});

test('signs the user out half an hour after the sign-in if they have not touched the app since then', async ({
  page,
}) => {
  await page.clock.install();
  await signInWithData(page);
  await page.locator('#btnLogout').click();
  await enter(page);
  await expectPage(page, 'home');
  await page.clock.runFor(31 * 60_000);
  await expect(dialog(page)).toContainText('1049');
  await expectPage(page, 'login');
});
