import type { Page } from '@playwright/test';
import dayjs from 'dayjs';
import type { ReplyOrder } from '../../devserver/devSwitches.ts';
import {
  answer,
  type CompanyControl,
  chooseCustomer,
  dialog,
  enter,
  enterFirst,
  expect,
  expectHomeAfterDownload,
  expectPage,
  loseNetwork,
  openApp,
  openKeyboard,
  signIn,
  signInWithData,
  test,
} from './fixtures.ts';

test('signs a user in with and without a network, and leaves no password and no session unencrypted', async ({
  page,
  company,
}) => {
  await signIn(page);
  await expect(page.locator('#txtPassword')).toHaveValue('');
  // Leave out the request that the sign-in page sends each time it opens.
  const readServices = async () =>
    (await company.requests())
      .map(({ service }) => service)
      .filter((service) => service !== 'checkCustomerSSO');
  const services = await readServices();
  expect(services).toEqual([
    'login',
    'getSettingsMultiBranchV4',
    'getDefaultManufacturerV4',
    'updateDeviceInfo',
    'getDownloadCountsV4',
  ]);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  const { sessionId } = (await company.requests('updateDeviceInfo'))[0]?.parameters ?? {};
  expect(sessionId).toMatch(/^S1007-/);
  const openEntries = () => page.evaluate(() => JSON.stringify(localStorage));
  expect(await openEntries()).not.toContain(sessionId);

  await openApp(page);
  await page.context().setOffline(true);
  await enter(page, 'rep7', 'Secret13');
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('2110');
  await answer(page, 'OK');

  await enter(page, 'Rep7');
  await answer(page, 'OK');
  await expectPage(page, 'home');
  expect(await readServices()).toEqual(services);
  expect(await openEntries()).not.toMatch(`Secret|${sessionId}`);

  await page.context().setOffline(false);
  await page.locator('#btnManualSync').click();
  await expect.poll(() => company.requests('getCaseTimestamps')).toHaveLength(1);
  expect((await company.requests('getCaseTimestamps'))[0]?.parameters).toMatchObject({
    sessionID: sessionId,
  });
});

async function turnAppMode(page: Page): Promise<void> {
  await page.locator('#btnSetUp').click();
  await page.locator('#setUp .btnOffline').click();
  await page.locator('#backBtnSetUp').click();
  await expectPage(page, 'login');
}

type Preparation = (company: CompanyControl, page: Page) => Promise<unknown>;

interface Refusal {
  /** The end of a sentence that begins with "shows message 1009 at the sign-in if". */
  readonly title: string;
  readonly number: number;
  readonly text: string;
  readonly prepare?: Preparation;
  readonly customer?: string;
  readonly userName?: string;
  readonly password?: string;
  /** The number of sign-in requests that the server receives. */
  readonly logins: number;
  /** The page after the message. The sign-in page if undefined. */
  readonly endsOn?: string;
}

const wrong = 'Invalid user name or password.';
const noManufacturer = 'There was a problem loading manufacturer info from the server.';
const rules = { useStrongPassword: true, pswrdExpiresDays: 90, pswrdExpiresWarnDays: 14 };

/** Turns on the rules for passwords, and sets a password that is this many days old. */
const passwordSet = (days: number, password = 'Secret12'): Preparation => {
  return async (company) => {
    const pswdLastSet = new Date(Date.now() - days * 86_400_000).toISOString();
    await company.change('user', { user: 'rep7', password, pswdLastSet });
    await company.change('settings', rules);
  };
};

const refusals: readonly Refusal[] = [
  { title: 'no customer is chosen', number: 1009, text: 'Customer is required', customer: '', logins: 0 },
  {
    title: 'neither a name nor a password is entered',
    number: 1009,
    text: 'User Name and Password are required',
    userName: '',
    password: ' ',
    logins: 0,
  },
  { title: 'no password is entered', number: 1009, text: wrong, password: '', logins: 0 },
  {
    title: 'the customer is mistyped',
    number: 2104,
    text: `${wrong} Customer: nroth`,
    customer: 'nroth',
    logins: 6,
  },
  { title: 'the password is wrong', number: 2104, text: wrong, password: 'Secret13', logins: 6 },
  {
    title: 'the server does not answer, and nobody has signed in on the device before',
    number: 2109,
    text: 'The server does not answer as it should. Please try again in a few minutes.',
    prepare: (company) => company.reply({ service: 'login', times: 6, drop: true }),
    logins: 6,
  },
  {
    title: 'the user is neither a sales nor a technical representative',
    number: 2079,
    text: 'Login not allowed. You must be a Sales Rep or Tech Rep.',
    userName: 'office3',
    logins: 1,
  },
  {
    title: 'a newer version is required',
    number: 1086,
    text: 'Your mobile version is not up to date. You are required to update to the newest version.',
    prepare: (company) => company.change('user', { user: 'rep7', build: '99.1.0', required: 'Y' }),
    logins: 1,
  },
  {
    title: 'a newer version is recommended',
    number: 1079,
    text: 'You are not using the latest version of this application.',
    prepare: (company) => company.change('user', { user: 'rep7', build: '99.1.0' }),
    logins: 1,
    endsOn: 'settings_localStorage_info',
  },
  {
    title: 'the server sends no branch settings',
    number: 1131,
    text: noManufacturer,
    prepare: (company) => company.reply({ service: 'getSettingsMultiBranchV4', body: null }),
    logins: 1,
  },
  {
    title: 'the server sends no default manufacturer',
    number: 1130,
    text: noManufacturer,
    prepare: (company) => company.reply({ service: 'getDefaultManufacturerV4', status: 500 }),
    logins: 1,
  },
  {
    title: 'the label files cannot be loaded',
    number: 2101,
    text: 'Unable to determine your login status.',
    prepare: (_company, page) => page.route('**/resource/**', (route) => route.abort()),
    logins: 1,
  },
  {
    title: 'the password is too weak',
    number: 2078,
    text: 'Your password must be reset. Tap OK to reset it.',
    password: 'secret',
    prepare: passwordSet(1, 'secret'),
    logins: 1,
  },
  {
    title: 'the password has expired',
    number: 2078,
    text: 'Your password is expired. Tap OK to reset it.',
    prepare: passwordSet(91),
    logins: 1,
  },
  {
    title: 'the password expires soon',
    number: 2077,
    text: 'Your password will expire soon. Tap OK to reset it.',
    prepare: passwordSet(80),
    logins: 1,
    endsOn: 'settings_localStorage_info',
  },
  {
    title: 'the local data are a week old',
    number: 2088,
    text: 'Local Data needs to be updated. It might take a while. Do you want to do it now?',
    prepare: (_company, page) =>
      page.evaluate(() => localStorage.setItem('lastSync', String(Math.floor(Date.now() / 1000) - 604_900))),
    logins: 1,
    endsOn: 'settings_localStorage_info',
  },
  {
    title: 'there is no network, and nobody has signed in on the device before',
    number: 2109,
    text: 'Online sign in required.',
    prepare: (_company, page) => page.context().setOffline(true),
    logins: 0,
  },
  {
    title: 'the app is in Off-line mode, and nobody has signed in on the device before',
    number: 2109,
    text: 'Online sign in required.',
    prepare: (_company, page) => turnAppMode(page),
    logins: 0,
  },
];

for (const refusal of refusals) {
  const { title, number, text, prepare, customer = 'north', userName, password, logins, endsOn } = refusal;
  test(`shows message ${number} at the sign-in if ${title}`, async ({ page, company }) => {
    await openApp(page);
    if (customer) await chooseCustomer(page, customer);
    await prepare?.(company, page);
    await enter(page, userName, password);
    await expect(dialog(page)).toContainText(text);
    await expect(dialog(page)).toContainText(String(number));
    await expect(page.locator('#mainBackground')).toBeHidden();
    await dialog(page).getByRole('button').last().click();
    await expectPage(page, endsOn ?? 'login');
    expect(await company.requests('login')).toHaveLength(logins);
  });
}

test('lets a refused user try again at once, and sends one sign-in if the user taps twice', async ({
  page,
  company,
}) => {
  await openApp(page);
  await chooseCustomer(page);
  await company.change('user', { user: 'rep7', build: '99.1.0', required: 'Y' });
  await enter(page);
  await expect(dialog(page)).toContainText('1086');
  await answer(page, 'OK');
  await page.locator('#btnSignIn').click();
  await expect(dialog(page)).toContainText('1080');
  await answer(page, 'OK');

  await company.change('user', { user: 'rep7', build: '24.12.0' });
  await company.reply({ service: 'login', delay: 1 });
  await page.locator('#btnSignIn').evaluate((button: HTMLButtonElement) => {
    button.click();
    button.click();
  });
  // The refused sign-ins do not count. So this is the first sign-in, and the download begins.
  await expect.poll(() => company.requests('getDownloadCountsV4')).toHaveLength(1);
  expect(await company.requests('login')).toHaveLength(3);
});

test('downloads all lists at the second sign-in if the first one was interrupted', async ({
  page,
  company,
}) => {
  await openApp(page);
  await chooseCustomer(page);
  await page.route('**/resource/**', (route) => route.abort(), { times: 1 });
  await enter(page);
  await expect(dialog(page)).toContainText('2101');
  await answer(page, 'OK');
  await enter(page);
  await expectHomeAfterDownload(page);
  expect(await company.requests('getUserCatalogV4')).toHaveLength(1);
});

/** Situations in which the app gets no usable answer, with what it gets instead. */
const unusableAnswers: [situation: string, Omit<ReplyOrder, 'service'>][] = [
  ['the server reports a fault', { body: { faultstring: 'Could not open JDBC connection' } }],
  ['a guest network answers instead of the server', { text: '<html>Welcome</html>' }],
  ['the server is out of order', { status: 500 }],
  ['the server does not answer', { delay: 60 }],
];

for (const [situation, order] of unusableAnswers) {
  test(`lets the user work with the stored cases if ${situation}`, async ({ page, company }) => {
    await page.clock.install();
    await signIn(page);
    await page.locator('#btnLogout').click();
    await company.reply({ service: 'login', times: 6, ...order });
    const before = (await company.requests('login')).length;
    await enter(page);
    await expect.poll(async () => (await company.requests('login')).length).toBeGreaterThan(before);
    if (order.delay) await expect(page.locator('#mainBackground')).toBeVisible();
    await page.clock.runFor(30_000);
    await expect(dialog(page)).toContainText('2034');
    await answer(page, 'OK');
    await expectPage(page, 'home');

    await page.locator('#btnLogout').click();
    await turnAppMode(page);
    await company.reply({ service: 'getSettingsMultiBranchV4', ...order });
    await enter(page);
    await expect.poll(() => company.requests('getSettingsMultiBranchV4')).toHaveLength(2);
    await page.clock.runFor(5000);
    await expectPage(page, 'home');
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  });
}

test('lets the user work with the stored cases if the server fails after it has accepted the sign-in', async ({
  page,
  company,
}) => {
  await signInWithData(page);
  const failures = [
    ['getSettingsMultiBranchV4', '1131'],
    ['getCaseTimestamps', '1074'],
  ] as const;
  for (const [service, number] of failures) {
    await page.locator('#btnLogout').click();
    await company.reply({ service, status: 500, times: 2 });
    await enter(page);
    await expect(dialog(page)).toContainText('The server does not answer as it should');
    await answer(page, 'Cancel');
    await expect(dialog(page)).toContainText(number);
    await answer(page, 'OK');
    await expectPage(page, 'login');
    await enter(page);
    await expect(dialog(page)).toContainText('2034');
    await answer(page, 'OK');
    await expectPage(page, 'home');
    await company.reply({ service, times: 0 });
  }

  await page.locator('#btnLogout').click();
  await page.clock.install();
  await company.reply({ service: 'getCaseTimestamps', delay: 60 });
  await enter(page);
  await expectPage(page, 'loadingCaseFromTheServer');
  await page.clock.runFor(11_000);
  await page.locator('#backBtn_loadingCaseFromTheServer').click();
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expectPage(page, 'home');

  await page.locator('#btnLogout').click();
  await company.change('user', { user: 'rep7', language: 'es' });
  await page.route('**/resource/**', (route) => route.abort());
  await enter(page);
  await expect(dialog(page)).toContainText('2034');
  await answer(page, 'OK');
  await expectPage(page, 'home');

  // A refused user gets no offer to work with the stored cases, even if another request fails too.
  await page.locator('#btnLogout').click();
  await company.change('user', { user: 'rep7', build: '99.1.0', required: 'Y' });
  await company.reply({ service: 'getSettingsMultiBranchV4', status: 500 });
  await enter(page);
  await expect(dialog(page)).toContainText('1086');
});

test('keeps the password that the user is typing if the network is lost', async ({ page, context }) => {
  await page.clock.install();
  await signIn(page);
  await loseNetwork(page);
  await context.setOffline(false);
  const password = page.locator('#txtPassword');
  await password.pressSequentially('Secret');
  await context.setOffline(true);
  await page.clock.runFor(6000);
  await page.keyboard.type('12');
  await expect(password).toHaveValue('Secret12');
  await password.press('Enter');
  await expect(dialog(page)).toContainText('2034');
});

test('does not sign the user out if the network is lost for a moment, or while a case is open', async ({
  page,
  context,
}) => {
  await page.clock.install();
  await page.goto(process.env.TRELVO_SOURCE_URL ?? '');
  await chooseCustomer(page);
  await enterFirst(page);
  await context.setOffline(true);
  await page.clock.runFor(200);
  await context.setOffline(false);
  await page.clock.runFor(10_000);
  await expectPage(page, 'home');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  await page.evaluate(async () => {
    const { currentCase } = await import('../../src/bl/case/openCase.ts');
    const openCase = { id: 1, isUnsaved: true, isConfirmed: true, unsavedGroups: new Set() };
    currentCase.set(openCase as ReturnType<typeof currentCase.get> & object);
  });
  await context.setOffline(true);
  await page.clock.runFor(5000);
  await expect(page.locator('.toast')).toHaveText('Network connection failed.');
  await expectPage(page, 'home');
  await page.clock.runFor(31 * 60_000);
  await expect(dialog(page)).toContainText('1049');
});

test("asks for the customer again if the server has no labels in the user's language", async ({ page }) => {
  await openApp(page);
  await chooseCustomer(page);
  await page.route('**/resource/**', (route) => route.fulfill({ status: 404 }));
  await enter(page);
  await expect(dialog(page)).toContainText('2101');
  await answer(page, 'OK');
  await expect(page.locator('#lblCustomer')).toBeEmpty();
  await enter(page);
  await expect(dialog(page)).toContainText('Customer is required');
});

test('opens the local data page if the user agrees to update old data', async ({ page }) => {
  await signIn(page);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  await page.evaluate(() => localStorage.setItem('lastSync', '1'));
  await enter(page);
  await expect(dialog(page)).toContainText('2088');
  await answer(page, 'OK');
  await expectPage(page, 'settings_localStorage_info');
});

test('sets a technical representative to download the cases of all linked representatives', async ({
  page,
}) => {
  await signIn(page, 'tech4');
  await page.locator('#btnLogout').click();
  await expect(page.locator('#preferenceSelections')).toHaveText('All, -0 +0, On-line');
});

test('uses the session of the selected customer if the user signs in without a network', async ({
  page,
  company,
}) => {
  await company.change('customer', { customer: 'south' });
  await signIn(page);
  await page.locator('#btnLogout').click();
  await chooseCustomer(page, 'south');
  await enterFirst(page);
  await page.locator('#btnLogout').click();
  await chooseCustomer(page, 'north');
  await page.context().setOffline(true);
  await enter(page);
  await answer(page, 'OK');
  await expectPage(page, 'home');
  const session = await page.evaluate(() => JSON.parse(localStorage.getItem('currentSession') ?? ''));
  expect(session).toMatchObject({ customer: 'north', userId: 1007, userName: 'rep7', locale: 'en_US_north' });
});

test('checks the password on the device in Off-line mode, without asking the server', async ({
  page,
  company,
}) => {
  await signIn(page);
  await page.locator('#btnLogout').click();
  await turnAppMode(page);
  await enter(page, 'rep7', 'Secret13');
  await expect(dialog(page)).toContainText('2108');
  await expect(dialog(page)).toContainText('Off-line mode');
  await answer(page, 'OK');
  await enter(page);
  await expectPage(page, 'home');
  expect(await company.requests('login')).toHaveLength(1);
  await page.locator('#btnManualSync').click();
  await expect(dialog(page)).toContainText('1085');
});

test('shows message 1007 if the device cannot store the user, and then asks for the customer again', async ({
  page,
}) => {
  // Open the app as single modules, so that the test can change the database.
  await page.goto(process.env.TRELVO_SOURCE_URL ?? '');
  await expect(page.locator('#preferenceSelections')).not.toBeEmpty();
  await chooseCustomer(page);
  await enterFirst(page);
  await page.evaluate(async () => {
    const { executeNonQuery } = await import('../../src/database/commands.ts');
    const refuse = "CREATE TRIGGER refuse BEFORE INSERT ON login BEGIN SELECT RAISE(ABORT, 'refused'); END";
    await executeNonQuery('customer', refuse);
  });
  await page.locator('#btnLogout').click();
  await enter(page);
  await expect(dialog(page)).toContainText('1007');
  await expect(page.locator('#lblCustomer')).toHaveText('north');
  await answer(page, 'OK');
  await expect(page.locator('#lblCustomer')).toBeEmpty();
  await chooseCustomer(page);
  await enterFirst(page);
});

test("opens the company's page to reset an expired password, and deletes the user from the device", async ({
  page,
  context,
  company,
}) => {
  await openApp(page);
  await chooseCustomer(page);
  await passwordSet(91)(company, page);
  await enter(page);
  const opened = context.waitForEvent('page');
  await answer(page, 'OK');
  const resetPage = await opened;
  await expect.poll(() => resetPage.url()).toContain('/do/resetPassword');
  await resetPage.close();
  await expect(page.locator('#lblCustomer')).toBeEmpty();
  await expect(page.locator('#txtUserName')).toHaveValue('');
  await expect(page.locator('#txtPassword')).toHaveValue('');

  await chooseCustomer(page);
  await turnAppMode(page);
  await enter(page);
  await expect(dialog(page)).toContainText('2102');
  await answer(page, 'OK');
  await turnAppMode(page);
  await context.setOffline(true);
  await enter(page);
  await answer(page, 'OK');
  await expect(dialog(page)).toContainText('2102');
});

test('lets the user switch off Case Sync only after a question, and never for the first sign-in', async ({
  page,
}) => {
  await openApp(page);
  await expect(page.locator('#myonoffswitch')).toBeDisabled();
  await signIn(page);
  await page.locator('#btnLogout').click();
  await expectPage(page, 'login');
  const choice = page.locator('#myonoffswitch');
  await choice.click();
  await answer(page, 'Cancel');
  await expect(choice).toBeChecked();
  await choice.click();
  await expect(dialog(page)).toContainText('2082');
  await answer(page, 'OK');
  await expect(choice).not.toBeChecked();
});

test('keeps the stored cases if the user signs in without Case Sync, also after a restart', async ({
  page,
}) => {
  await signInWithData(page);
  await openApp(page);
  await page.locator('#myonoffswitch').click();
  await answer(page, 'OK');
  await enter(page);
  await expectPage(page, 'home');
  await page.locator('#btnSettings').click();
  await page.locator('#settings .btnOffline').click();
  await page.locator('#btnSettingsLocalStorage').click();
  // Before noon, the device also has the cases of yesterday.
  await expect(page.locator('#lblSettingsCases')).toHaveText(dayjs().hour() < 12 ? '7' : '5');
});

test('keeps the password field and the Sign In button visible above the keyboard of a phone', async ({
  page,
}) => {
  await openApp(page);
  await page.locator('#txtPassword').focus();
  const visible = await openKeyboard(page);
  for (const part of ['#txtPassword', '#btnSignIn']) {
    const box = await page.locator(part).boundingBox();
    expect((box?.y ?? visible) + (box?.height ?? 0)).toBeLessThanOrEqual(visible);
  }
});
