/** Draws labels for the app's barcode readers: as photos, and as what the phone's camera sees. */
import type { Browser, Page } from '@playwright/test';
import { toBuffer } from 'bwip-js/node';
import type { Barcode, Label } from '../labels.ts';

/** Returns markup. Line barcodes are 9 millimetres high, so that the camera can read them. */
export async function barcode(...[kind, text]: Barcode): Promise<string> {
  const isFlat = kind === 'gs1-128' || kind === 'code128';
  const picture = await toBuffer({ bcid: kind, text, scale: 2, ...(isFlat && { height: 9 }) });
  return `<img src="data:image/png;base64,${picture.toString('base64')}">`;
}

const look = `<style>
  body { margin: 0; padding: 30px; background: #ddd; display: flex; flex-wrap: wrap; align-content: start; gap: 12px }
  div { background: #fff; padding: 14px 20px }
  img { display: block; margin-bottom: 16px }
</style>`;

/** The places of the labels, as distances from the middle of the picture. */
const places = ['0, 0', '0, -230px', '-400px, 0', '400px, 0', '0, 230px', '-400px, 230px'];

/** Returns markup that shows these labels together. The first label is in the middle. */
async function drawLabels(labels: readonly Label[]): Promise<string> {
  const drawn = labels.map(async (label, index) => {
    const codes = await Promise.all(label.map((code) => barcode(...code)));
    const style = `position: absolute; inset: 50% auto auto 50%; transform: translate(-50%, -50%) translate(${places[index]})`;
    return `<div style="${style}">${codes.join('')}</div>`;
  });
  return (await Promise.all(drawn)).join('');
}

/** Returns a JPEG picture of each scene. Scenes are markup. */
export async function photograph(browser: Browser, scenes: readonly string[], width = 1280, height = 720) {
  const page = await browser.newPage({ viewport: { width, height } });
  const photos: Buffer[] = [];
  for (const scene of scenes) {
    await page.setContent(look + scene);
    photos.push(await page.screenshot({ type: 'jpeg' }));
  }
  await page.close();
  return photos;
}

/**
 * Replaces the picture of the phone's camera. The returned function shows labels until the next call, so that no test
 * depends on how fast the machine reads barcodes.
 */
export async function replaceCamera(page: Page): Promise<(labels: readonly Label[]) => Promise<void>> {
  const shownImage = await page.evaluateHandle(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1920, height: 1080 });
    const surface = canvas.getContext('2d');
    const image = new Image();
    // The video gets a new picture only when something is drawn.
    setInterval(() => surface?.drawImage(image, 0, 0, canvas.width, canvas.height), 33);
    const devices = navigator.mediaDevices;
    const open = devices.getUserMedia.bind(devices);
    devices.getUserMedia = async (wanted) => {
      for (const track of (await open(wanted)).getTracks()) track.stop();
      return canvas.captureStream();
    };
    return image;
  });
  const browser = page.context().browser() as Browser;
  return async (labels) => {
    const [photo = Buffer.of()] = await photograph(browser, [await drawLabels(labels)]);
    await shownImage.evaluate(
      (image, data) => {
        image.src = data;
        return image.decode();
      },
      `data:image/jpeg;base64,${photo.toString('base64')}`,
    );
  };
}
