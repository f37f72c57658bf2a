import { expect, openApp, test } from './fixtures.ts';

const bundle = `lbl_sign_in=Se connecter
lbl_user_name=Nom
lbl_new_customer_rule=Entrer<br>ici <b>vite</b>`;

test('opens in the language of the last session, and shows labels without a translation in English', async ({
  page,
}) => {
  await page.addInitScript((text) => {
    if (localStorage.getItem('currentSession')) return;
    localStorage.setItem('currentSession', JSON.stringify({ locale: 'fr_CA' }));
    localStorage.setItem('fr_CA', text);
  }, bundle);
  // Start twice, because the first start on a device empties local storage. The script above then fills it again.
  await openApp(page);
  await page.evaluate(() => localStorage.removeItem('currentSession'));
  await openApp(page);
  await expect(page.locator('html')).toHaveAttribute('lang', 'fr');
  await expect(page.getByRole('heading', { name: 'Se connecter' })).toBeVisible();
  await expect(page.locator('#txtUserName')).toHaveAttribute('placeholder', 'Nom');
  await expect(page.locator('#lbl_version')).toHaveText('Version');
  await page.locator('#linkToCustomer').click();
  const rule = page.locator('#lbl_new_customer_rule');
  expect(await rule.innerText()).toBe('Entrer\nici <b>vite</b>');
});
