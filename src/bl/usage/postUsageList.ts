import { message } from '../../core/messages.ts';
import type { OpenCase } from '../case/openCase.ts';
import type { StickerEntry } from '../scans/stickers.ts';
import { submitScans } from './scanEntry.ts';

/** Stores the items of a sticker sheet. Returns a message for each item that was refused. */
export async function postUsageList(
  openCase: OpenCase,
  entries: readonly StickerEntry[],
  quantity: number,
): Promise<string[]> {
  const outcomes = await submitScans(
    openCase,
    entries.map(({ texts }) => ({ ...texts, quantity })),
  );
  return entries.flatMap(({ texts, catalog, lotCode }, index) => {
    const outcome = outcomes[index];
    if (outcome?.result === 'invalid') return message('msgInvalidCatalogLotCodeList', catalog, lotCode);
    if (outcome?.result !== 'refused') return [];
    const name = [catalog || texts.rfid, lotCode].filter(Boolean).join(', ');
    return [name, ...outcome.errors.map(({ text }) => text)].join('\n');
  });
}
