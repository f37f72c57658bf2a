/** The question whether a number and a lot are on one box, which nothing but the user's eyes can answer. */
import { identify, noTexts } from '../../bl/scans/scannedItem.ts';
import { ask } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import type { ItemTexts, ScanSettings } from '../../external/barcodes.ts';
import { writtenText } from './answers.ts';
import { entryText } from './scanRecord.ts';

/** Names an implant as the line about it will. */
export async function nameImplant(
  texts: ItemTexts,
  settings: ScanSettings,
  unknownItem?: number,
): Promise<string> {
  const item = await identify(texts, settings, unknownItem).catch(() => undefined);
  return item ? writtenText({ item }) : entryText({ ...noTexts, ...texts });
}

/** `isBesideFields`: scanning goes on. */
export const isOnOneBox = async (name: string, isBesideFields = false): Promise<boolean> =>
  (await ask({ text: message('msgOnOneBox', name), isForFingers: true, isBesideFields })) === 0;
