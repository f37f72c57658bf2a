import { dialog, expect, expectPage, setHidden, signIn, test } from './fixtures.ts';

const minute = 60_000;

test('signs the user out after half an hour without a touch', async ({ page }) => {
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

test('does not sign out a user who keeps working after the clock of the phone was set forward', async ({
  page,
}) => {
  await page.clock.install();
  await signIn(page);
  await page.clock.setSystemTime(await page.evaluate((time) => Date.now() + time, 31 * minute));
  for (let passed = 0; passed < 40; passed += 10) {
    await page.locator('#home h1').click();
    await page.clock.runFor(10 * minute);
  }
  await expectPage(page, 'home');
});

// How many minutes the clock changes while the app is in the background. After `harmless`, the user stays signed in.
for (const { when, harmless, final } of [
  { when: 'the app was in the background for more than half an hour', harmless: 5, final: 45 },
  {
    when: 'the clock was set back by a day while the app was in the background',
    harmless: -1,
    final: -24 * 60,
  },
]) {
  test(`signs the user out if ${when}`, async ({ page }) => {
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
