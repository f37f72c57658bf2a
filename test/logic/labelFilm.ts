/** Plays films to the logic of the camera view. A film is a list of found barcodes. */

import { createCatalog, createGtin } from '../../devserver/data/catalog.ts';
import { createLabelWatch } from '../../src/bl/scans/labelWatch.ts';
import { identify } from '../../src/bl/scans/scannedItem.ts';
import { readLabels } from '../../src/bl/scans/stickers.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import type { ScanSettings } from '../../src/external/barcodes.ts';
import type { FoundCode } from '../../src/external/reader/findings.ts';
import { emptyTables } from './caseSample.ts';

export const settings: ScanSettings = {
  gs1AI2s: '01,10,17,21',
  gs1AI3s: '240',
  useSerialNumberAsLotCode: false,
  modification: 0,
};

export async function fillCatalog(): Promise<void> {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  for (const { id, catNum } of createCatalog(60)) {
    await executeNonQuery(
      'customer',
      'INSERT INTO inventoryItem (userId, id, catNum, unitListPrice, capItem) VALUES (7, ?, ?, 1, 0)',
      [id, catNum],
    );
    await executeNonQuery('customer', 'INSERT INTO gtinToInventoryItem VALUES (7, ?, ?)', [
      createGtin(id),
      id,
    ]);
  }
}

export const size = { width: 1280, height: 720 };

export interface Frame {
  readonly now: number;
  readonly codes: readonly FoundCode[];
}

/**
 * Returns the added units, the questions, and all messages. `isOnOneBox` is the user's answer if the app asks whether
 * an item and a lot are on the same box.
 */
export async function play(
  pictures: readonly Frame[],
  ownSettings = settings,
  pictureSize = size,
  isOnOneBox = false,
) {
  const asked: string[] = [];
  const watch = createLabelWatch(
    (codes, proximity) => readLabels(codes, { proximity, isReviewed: false }, ownSettings),
    ownSettings,
    async (texts) => {
      const item = await identify(texts, ownSettings);
      asked.push(`${item?.catalog}/${item?.lotCode}`);
      return isOnOneBox;
    },
  );
  const entries: { readonly now: number; readonly unit: string }[] = [];
  const reasons = new Set<string>();
  const words: { readonly now: number; readonly text: string }[] = [];
  for (const { now, codes } of pictures) {
    const texts = await watch.see({ ...pictureSize, codes }, now);
    const found = texts && (await identify(texts, ownSettings));
    if (found) entries.push({ now, unit: `${found.catalog}/${found.lotCode}` });
    const { reason, counted } = watch.advice();
    if (reason) reasons.add(reason);
    if (reason || counted) words.push({ now, text: `${reason} ${counted}` });
  }
  return { entries, asked, words, reasons: [...reasons], ...watch.leave() };
}
