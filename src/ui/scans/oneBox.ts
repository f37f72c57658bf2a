/**
 * Asks the user whether a scanned catalog number and a scanned lot are on the same box, if the app cannot decide this.
 */
import { identify, noTexts } from '../../bl/scans/scannedItem.ts';
import { ask } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import type { ItemTexts, ScanSettings } from '../../external/barcodes.ts';
import { itemText } from './answers.ts';
import { entryText } from './scanRecord.ts';

/** Names the item by its catalog number, lot and description. */
export async function nameImplant(
  texts: ItemTexts,
  settings: ScanSettings,
  unknownItem?: number,
): Promise<string> {
  const item = await identify(texts, settings, unknownItem).catch(() => undefined);
  return item ? itemText(item) : entryText({ ...noTexts, ...texts });
}

/** `isBesideFields` is true if the user can continue to scan while the question is open. */
export const isOnOneBox = async (name: string, isBesideFields = false): Promise<boolean> =>
  (await ask({ text: message('msgOnOneBox', name), isForFingers: true, isBesideFields })) === 0;
