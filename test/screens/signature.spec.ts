/*
 * Checks that the signature surface stays in place when the keyboard opens, and that a turn of the
 * phone ends a stroke instead of bending it. The first test goes through the app's own screens.
 * The second loads the signature module into an empty canvas and reads the JSON text that the
 * module reports.
 */
import type { PointGroup } from 'signature_pad';
import { expect, expectPage, openKeyboard, signInWithData, test } from './fixtures.ts';
import { openUsage } from './scanPage.ts';

test('does not move the signature when the keyboard for the name opens', async ({ page }) => {
  await signInWithData(page);
  await openUsage(page, 2103);
  await page.locator('#lnkUsageCart').click();
  await page.locator('#lnkCaseDetailListUsageAccountSignature').click();
  await expectPage(page, 'signature');
  const surface = page.locator('#signatureCanvas');
  const place = await surface.boundingBox();
  await page.locator('#signatureName').click();
  await openKeyboard(page);
  expect(await surface.boundingBox()).toEqual(place);
});

test.describe('if the phone is turned in the middle of a stroke', () => {
  test.use({ baseURL: process.env.TRELVO_SOURCE_URL ?? '' });

  test('keeps the first part of the stroke, and does not connect it to the next stroke', async ({ page }) => {
    await page.goto('/');
    // The handle keeps the live array in the page, so later reports show up in it. A plain
    // evaluate would return one copy.
    const strokes = await page.evaluateHandle(async () => {
      const { openSignaturePad } = await import('../../src/platform/signaturePad.ts');
      const canvas = document.createElement('canvas');
      canvas.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 9';
      document.body.append(canvas);
      const reported: string[] = [];
      await openSignaturePad(canvas, '', (text) => reported.push(text));
      return reported;
    });
    const draw = async (from: number, to: number) => {
      await page.mouse.move(from, 300);
      await page.mouse.down();
      await page.mouse.move(to, 300, { steps: 9 });
    };
    await draw(50, 200);
    await page.setViewportSize({ width: 844, height: 390 });
    // The button is still down here, so the turn itself must report the stroke.
    await expect.poll(() => strokes.evaluate((reported) => reported.length)).toBe(1);
    await page.mouse.move(700, 100, { steps: 9 });
    await page.mouse.up();
    await draw(500, 600);
    await page.mouse.up();
    const drawn: PointGroup[] = JSON.parse((await strokes.evaluate((reported) => reported.at(-1))) ?? '');
    expect(drawn).toHaveLength(2);
    for (const { points } of drawn) {
      const [heights, places] = [points.map(({ y }) => y), points.map(({ x }) => x)];
      // Both strokes run level at y = 300. A line joined to the move towards y = 100 would make
      // this difference about 200.
      expect(Math.max(...heights) - Math.min(...heights)).toBeLessThan(1);
      expect(Math.max(...places) - Math.min(...places)).toBeGreaterThan(20);
    }
  });
});
