import type { Page } from '@playwright/test';
import { createCatalog } from '../../devserver/data/catalog.ts';
import { type Barcode, item, lot, showings, whole } from '../labels.ts';
import { findChromium } from './findChromium.ts';
import {
  answer,
  dialog,
  enter,
  expect,
  expectPage,
  openApp,
  setHidden,
  signInWithData,
  test,
} from './fixtures.ts';
import { scan } from './handScanner.ts';
import { barcode, photograph, replaceCamera } from './pictures.ts';
import { cartCount, openScanPage } from './scanPage.ts';

test.use({
  launchOptions: {
    executablePath: findChromium(),
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
});

const catalog = createCatalog(400).map(({ catNum }) => catNum);
const number = (index: number) => catalog.at(index - 30) ?? '';
const lotAlone = (text: string): Barcode => ['gs1-128', `(10)${text}`];

async function recordedLots(page: Page): Promise<string[]> {
  const texts = await page.locator('#ulUsageCatalogs .itemText').allTextContents();
  return texts.flatMap((text) => /\b(CAM\d)\b/.exec(text)?.[1] ?? []).sort();
}

test('records one unit after another with the camera, also after the app was in the background', async ({
  page,
  context,
}) => {
  await signInWithData(page);
  await openScanPage(page);
  const before = Number(await cartCount(page).textContent());
  // The hand scanner reads the catalog number, but not the lot. So the user opens the camera.
  await scan(page, number(1));
  await page.locator('#usage_newEntry_Camera_Cat').click();
  await expect(dialog(page)).toContainText('2026');
  await answer(page, 'OK');
  const show = await replaceCamera(page);
  await page.locator('#usage_newEntry_Camera_Cat').click();
  const view = page.locator('dialog.camera');
  const answers = view.locator('.answer');
  // A small phone must show the whole hint, even below a long result.
  await page.setViewportSize({ width: 360, height: 640 });
  const longLot = lot('CAM1-2345678');
  await show([[item(number(1)), longLot]]);
  await expect(answers).toHaveCount(1);
  const hint = view.locator('.takeAway');
  await expect(hint).toContainText(`To add another ${number(1)}`);
  await expect(hint).toBeInViewport({ ratio: 1 });
  // The app cannot know which of the two lots belongs to the number, and waits until only one lot is in view.
  const upper = [lotAlone('CAM2'), item(number(2))];
  await show([upper, [longLot]]);
  await expect(view.locator('.reason')).toContainText(number(2));
  await show([upper]);
  await expect(answers).toHaveCount(2);
  const third = [whole(number(3), 'CAM3')];
  await show([third]);
  await expect(answers).toHaveCount(3);
  await show([[whole(number(4), 'CAM4')], third]);
  await expect(answers).toHaveCount(4);
  await setHidden(page, true);
  await expect
    .poll(() => view.locator('video').evaluate((video) => (video as HTMLVideoElement).srcObject))
    .toBeNull();
  await setHidden(page, false);
  await show([[whole(number(5), 'CAM5')]]);
  await expect(answers).toHaveCount(5);
  // A lot that appears a second after the number can be on the next box, so the app asks the user.
  await show([[item(number(6))]]);
  await expect(view.locator('#cameraPrompt')).toHaveText(`Lot Code of ${number(6)}`);
  await show([]);
  await page.waitForTimeout(1000);
  await show([[lot('CAM6')]]);
  await expect(dialog(page)).toContainText(`on one box?\n${number(6)}, Lot Code CAM6`);
  await answer(page, 'Yes');
  await expect(answers).toHaveCount(6);
  await context.setOffline(true);
  await expect(page.getByText('Network connection failed.')).toHaveCount(1);
  await page.locator('#btnCameraClose').click();
  await expect(view).toHaveCount(0);
  await expect(page.locator('#txtUsageCatalog')).toHaveValue('');
  expect(await recordedLots(page)).toEqual(['CAM1', 'CAM2', 'CAM3', 'CAM4', 'CAM5', 'CAM6']);
  await expect(cartCount(page)).toHaveText(String(before + 6));
});

test('never combines the catalog number of one label with the lot of another label', async ({ page }) => {
  test.slow();
  await signInWithData(page);
  await page.evaluate(() => localStorage.setItem('cameraWarning', '1'));
  await openScanPage(page);
  const show = await replaceCamera(page);
  await page.locator('#usage_newEntry_Camera_Cat').click();
  const answers = page.locator('dialog.camera .answer');
  const shown = showings.filter(({ isSerialLot }) => !isSerialLot);
  const taken: string[] = [];
  for (const { sights, units, missed } of shown) {
    // A label that cannot be added is in the first view.
    if (missed) {
      await show(sights[0] ?? []);
      await expect(page.locator('dialog.camera .reason')).toContainText(missed);
    }
    for (const [index, unit] of units.entries()) {
      await show(sights[index + (missed ? 1 : 0)] ?? []);
      taken.unshift(`${unit.replace('/', ', Lot Code ')}\n`);
      await expect(answers).toContainText(taken);
    }
  }
  await page.locator('#btnCameraClose').click();
  for (const { missed } of shown) if (missed) await expect(dialog(page)).toContainText(missed);
});

/**
 * Draws a sheet with four equal stickers of a screw, a sticker of an item that is not in the catalog, and an RFID tag
 * as a QR code.
 */
async function sheet(): Promise<string> {
  const draw = async (...label: readonly Barcode[]) =>
    `<div>${(await Promise.all(label.map((code) => barcode(...code)))).join('')}</div>`;
  const screw = await draw(item(number(5)), lotAlone('CAM5'), whole(number(5), 'CAM5'));
  const unknown = await draw(['gs1-128', '(01)00614141999996(10)CAM6']);
  return `${screw.repeat(4)}${unknown}${await draw(['qrcode', '3034257BF7194E4000001A85'])}`;
}

test.describe('without a network', () => {
  test.use({ serviceWorkers: 'allow' });

  test('records every sticker of a sheet from one picture, even if the picture is upside down', async ({
    page,
    browser,
    context,
  }) => {
    test.slow();
    await signInWithData(page);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await context.setOffline(true);
    await openApp(page);
    // Cut the network again, because some releases of Chromium tell a new page that there is a network.
    await context.setOffline(false);
    await context.setOffline(true);
    await enter(page);
    await answer(page, 'OK');
    await expectPage(page, 'home');
    await page.locator('#btnSettings').click();
    await page.locator('#btnSettingsScannerParsing').click();
    await page.locator('#multiBarcodeScanCheckInput').check();
    await page.locator('#backBtnSettings_scannerParsing').click();
    await page.locator('#backBtnSettings').click();
    await openScanPage(page);
    const before = Number(await cartCount(page).textContent());

    const scene = `<section style="display: contents">${await sheet()}</section><style>html { rotate: 180deg }</style>`;
    const [buffer = Buffer.of()] = await photograph(browser, [scene], 1500, 1100);
    await page.locator('#usage_newEntry_Document_Scan').click();
    const chooser = page.waitForEvent('filechooser');
    await page.locator('#btnMultiBarcodeUpload').click();
    await (await chooser).setFiles({ name: 'sheet.jpg', mimeType: 'image/jpeg', buffer });
    const items = page.locator('#multiBarcodeScannerResultModalId');
    await expect(items).toContainText('00614141999996');
    await expect(items.locator('#lblGroupBarcodeList')).toHaveText(/: 4\s.*: 0\s.*: 1/s);
    await expect(items.locator('#uploadImageMBScanning')).toBeDisabled();
    await items.locator('#multiBarcodeScannerUl button').first().click();
    await page.locator('#btnSaveBarcodeList').click();
    await expect(cartCount(page)).toHaveText(String(before + 4));
    await expect(page.locator('#ulUsageCatalogs li', { hasText: 'CAM5' }).locator('output')).toContainText(
      '3',
    );
  });
});
