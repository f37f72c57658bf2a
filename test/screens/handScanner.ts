/** Simulates a hand scanner, and creates barcodes for it. */
import type { Page } from '@playwright/test';
import { createCatalog, createGtin } from '../../devserver/data/catalog.ts';

export const items = createCatalog(400).slice(-30);

export const barcode = (index: number, lot = `L${index}`): string =>
  `01${createGtin(items[index]?.id ?? 0)}1730010010${lot}`;

/** A hand scanner types one key after another, and then Enter. */
export async function scan(page: Page, text: string): Promise<void> {
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

/**
 * Types a text without a pause, and then Tab if `end` says so. Sets the time of each key, because a busy machine can
 * delay the keys of a test.
 */
export async function typeFast(page: Page, text: string, end?: 'Tab'): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const keys = [...text].map((key) => ({ key, text: key }));
  const start = Date.now() / 1000;
  for (const [index, key] of [...keys, ...(end ? [{ key: end, windowsVirtualKeyCode: 9 }] : [])].entries()) {
    const timestamp = start + index / 200;
    await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key, timestamp });
    await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, timestamp });
  }
  await browser.detach();
}
