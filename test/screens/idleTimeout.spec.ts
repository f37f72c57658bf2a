import { dialog, expect, expectPage, setHidden, signIn, test } from './fixtures.ts';

const minute = 60_000;

test('half an hour without a touch leads back to the sign-in page', async ({ page }) => {
  await page.clock.install();
  await signIn(page);
  await page.clock.runFor(20 * minute);
  await page.locator('#home h1').click();
  await page.clock.runFor(29 * minute);
  await expectPage(page, 'home');
  await page.clock.runFor(2 * minute);
  await expectPage(page, 'login');
  await expect(dialog(page)).toContainText('1049');
  await expect(page.locator('#txtPassword')).toHaveValue('');
});

test('a clock that is put forward signs nobody out who works on', async ({ page }) => {
  await page.clock.install();
  await signIn(page);
  await page.clock.setSystemTime(await page.evaluate((time) => Date.now() + time, 31 * minute));
  for (let passed = 0; passed < 40; passed += 10) {
    await page.locator('#home h1').click();
    await page.clock.runFor(10 * minute);
  }
  await expectPage(page, 'home');
});

for (const { what, harmless, final } of [
  { what: 'half an hour in the background, where no timer runs,', harmless: 5, final: 45 },
  { what: 'a clock that is turned back in the background', harmless: -1, final: -24 * 60 },
]) {
  test(`${what} ends the session`, async ({ page }) => {
    await page.clock.install();
    await signIn(page);
    for (const minutes of [harmless, final]) {
      await setHidden(page, true);
      await page.clock.setSystemTime(await page.evaluate((time) => Date.now() + time, minutes * minute));
      await setHidden(page, false);
      await page.clock.runFor(1500);
      await expectPage(page, minutes === harmless ? 'home' : 'login');
    }
    await expect(dialog(page)).toContainText('1050');
  });
}
