/** Pictures for the app's barcode readers: stickers drawn in the browser, as photos and as films for its camera. */
import { writeFile } from 'node:fs/promises';
import type { Browser } from '@playwright/test';
import { toBuffer } from 'bwip-js/node';
import type { Barcode, Label } from '../labels.ts';

/** In millimetres as labels have it, large enough to be read from a film. */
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

/** From the middle of the picture, in pixels. */
const places = ['0, 0', '0, -230px', '-400px, 0', '400px, 0', '0, 230px', '-400px, 230px'];

/** What is in sight together. The first label lies in the middle. */
export async function drawSight(labels: readonly Label[]): Promise<string> {
  const drawn = labels.map(async (label, index) => {
    const codes = await Promise.all(label.map((code) => barcode(...code)));
    const style = `position: absolute; inset: 50% auto auto 50%; transform: translate(-50%, -50%) translate(${places[index]})`;
    return `<div style="${style}">${codes.join('')}</div>`;
  });
  return (await Promise.all(drawn)).join('');
}

/** Each text is the markup of a picture, and a JPEG is made of it. */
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
 * Shows nothing for two seconds, so that a film that begins anew is a new sight, then each scene for half a second, and
 * nothing for three. A busy machine plays it more slowly.
 */
export async function makeFilm(browser: Browser, file: string, scenes: readonly string[]): Promise<void> {
  const [nothing = Buffer.of(), ...photos] = await photograph(browser, ['', ...scenes]);
  const frames = [
    ...Array<Buffer>(60).fill(nothing),
    ...photos.flatMap((photo) => Array<Buffer>(15).fill(photo)),
    ...Array<Buffer>(90).fill(nothing),
  ];
  await writeFile(file, Buffer.concat(frames));
}
