import {
  answer,
  chooseCustomer,
  dialog,
  enter,
  expect,
  expectPage,
  openApp,
  signIn,
  test,
} from './fixtures.ts';

test('lets the user add, choose and delete customers, and keeps the choice after a restart', async ({
  page,
}) => {
  await openApp(page);
  await page.locator('#linkToCustomer').click();
  await expect(page.locator('#btnCustomerSelect')).toBeDisabled();
  await page.locator('#txtCustomer').fill(' Branch-East 7 ');
  await page.locator('#btnCustomerSelect').click();
  await expect(page.locator('#lblCustomer')).toHaveText('branch-east7');
  await expectPage(page, 'login');
  await chooseCustomer(page, 'north');

  await openApp(page);
  await expect(page.locator('#lblCustomer')).toHaveText('north');
  await page.locator('#linkToCustomer').click();
  await expect(page.locator('#ulCustomerSelect .selected')).toContainText('north');
  await page.getByRole('button', { name: 'Delete branch-east7' }).click();
  await expect(page.locator('#ulCustomerSelect li')).toHaveCount(1);
  await expect(page.locator('#ulCustomerSelect .selected')).toHaveCount(0);
  await page.locator('#backBtnCustomerSelect').click();
  await expect(page.locator('#lblCustomer')).toBeEmpty();
  await page.locator('#linkToCustomer').click();
  await page.getByRole('button', { name: 'north', exact: true }).click();
  await expect(page.locator('#lblCustomer')).toHaveText('north');
});

test('shows changed preferences on the sign-in page, and does not let the user skip Case Sync then', async ({
  page,
}) => {
  await signIn(page);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  await expect(page.locator('#myonoffswitch')).toBeEnabled();

  await page.locator('#btnSetUp').click();
  await expect(page.locator('#btnMine')).toBeChecked();
  await page.locator('#btnCoverageRepLi').click();
  await page.locator('#setUp .btnOnline').click();
  await expect(page.locator('#setUp .btnOffline')).toHaveClass(/activeSwitch/);
  await page.locator('#lnkAboutSetUp').click();
  await page.locator('#lnkCaseDownloadsRep').click();
  await expect(page.getByText('Downloads only cases where you are selected as Coverage Rep.')).toBeVisible();
  await page.locator('#backBtnAboutSetUp').click();
  await expectPage(page, 'setUp');
  await page.locator('#backBtnSetUp').click();

  await expect(page.locator('#preferenceSelections')).toHaveText('CR, -0 +0, Off-line');
  await expect(page.locator('#myonoffswitch')).toBeDisabled();
});

test('deletes everything but the list of customers when the user resets the app', async ({ page }) => {
  await signIn(page);
  await page.locator('#btnLogout').click();
  await page.locator('#btnSetUp').click();
  await page.locator('#lnkSettingsResetEverythingThenReboot1').click();
  await expect(dialog(page)).toContainText('2000');
  await answer(page, 'OK');
  await expectPage(page, 'login');
  await expect(page.locator('#lblCustomer')).toBeEmpty();
  await expect(page.locator('#txtUserName')).toHaveValue('');
  await expect(page.locator('#mainBackground')).toBeHidden();

  await page.locator('#linkToCustomer').click();
  await page.getByRole('button', { name: 'north', exact: true }).click();
  await page.context().setOffline(true);
  await enter(page);
  await expect(dialog(page)).toContainText('2109');
});
