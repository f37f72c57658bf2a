import { expect, test } from '@playwright/test';

const markup = `<title>-</title>
  <h1 class="lbl_sign_in">Sign In</h1><button id="btnSignIn">Sign In</button><input id="txtUserName">
  <b id="lbl_case_type">Case Type</b><b id="lbl_version">Version</b>
  <li id="liGenderMale"><span>Male</span></li><i class="lbl_qty"><!--?lit$-->12</i>`;

const names = (prefix: string, keys: string) =>
  keys
    .split(' ')
    .map((key) => `${prefix}_${key}=${key.toUpperCase()}.`)
    .join('\n');

const bundle = `lbl_sign_in=Se connecter
btnSignIn=Entrer<br>ici <b>vite</b>
lbl_user_name=Nom
lbl_case_type=Type
lbl_male=Homme
lbl_qty=Nombre
${names('m', 'jan feb mar apr may jun jul aug sep oct nov dec')}
${names('d', 'sun mon tue wed thu fri sat')}`;

test('the screens take the texts and the dates of the last session, as often as they are applied', async ({
  page,
}) => {
  await page.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body: markup }));
  await page.goto('/empty');
  const month = await page.evaluate(async (text) => {
    localStorage.setItem('currentSession', JSON.stringify({ locale: 'fr_CA' }));
    localStorage.setItem('fr_CA', text);
    const { setUpLabels, setUpLoginScrLabels } = await import('../../src/ui/applyLabels.ts');
    const { addMonths } = await import('../../src/core/dates.ts');
    for (const apply of [setUpLoginScrLabels, setUpLabels, setUpLabels, setUpLoginScrLabels]) apply();
    return addMonths('2030-02-04', 0).format('ddd MMM MMMM');
  }, bundle);

  expect(month).toBe('MON. FEB. f\u00e9vrier');
  const content = (selector: string) => page.locator(selector).innerHTML();
  expect(await content('h1')).toBe('Se connecter');
  expect(await content('#btnSignIn')).toBe('Entrer<br>ici &lt;b&gt;vite&lt;/b&gt;');
  expect(await content('#lbl_case_type')).toBe('*Type');
  expect(await content('#liGenderMale span')).toBe('Homme');
  await expect(page.locator('#txtUserName')).toHaveAttribute('placeholder', 'Nom');
  // Without a text in the bundle, and where a screen draws the text itself, nothing changes.
  expect(await content('#lbl_version')).toBe('Version');
  await expect(page.locator('.lbl_qty')).toHaveText('12');
});
