import { message } from '../../core/messages.ts';
import type { OpenCase } from '../case/openCase.ts';
import type { StickerEntry } from '../scans/stickers.ts';
import { submitScan } from './scanEntry.ts';

/**
 * Stores the items of a sticker sheet, each by itself: what is stored stays so when the app is closed in the middle.
 * Gives the reason for each that was refused.
 */
export async function postUsageList(
  openCase: OpenCase,
  entries: readonly StickerEntry[],
  quantity: number,
): Promise<string[]> {
  const refusals: string[] = [];
  for (const { texts, catalog, lotCode } of entries) {
    const outcome = await submitScan(openCase, { ...texts, quantity });
    if (outcome.result === 'invalid') {
      refusals.push(message('msgInvalidCatalogLotCodeList', catalog, lotCode));
    } else if (outcome.result === 'refused') {
      const name = [catalog || texts.rfid, lotCode].filter(Boolean).join(', ');
      refusals.push([name, ...outcome.errors.map(({ text }) => text)].join('\n'));
    }
  }
  return refusals;
}
