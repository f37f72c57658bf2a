/** Items with their barcodes, and a hand scanner that reads them. */
import type { Page } from '@playwright/test';
import { createCatalog, createGtin } from '../../devserver/data/catalog.ts';

export const items = createCatalog(400).slice(-30);

export const barcode = (index: number, lot = `L${index}`): string =>
  `01${createGtin(items[index]?.id ?? 0)}1730010010${lot}`;

/** Every key an event of its own, then Enter. */
export async function scan(page: Page, text: string): Promise<void> {
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}
