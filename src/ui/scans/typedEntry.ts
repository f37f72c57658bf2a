/**
 * Asks whether to add an item that the user has typed, but not added before leaving the page. The user may have typed
 * the text for another reason. If the item is not added, a message says so.
 */
import { type EnteredTexts, findInCatalog, identify } from '../../bl/scans/scannedItem.ts';
import { ask } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { isBarcode } from '../../external/barcodes.ts';
import { type Answers, writtenText } from './answers.ts';
import { entryText, type ScanPlace } from './scanRecord.ts';

export async function isMeant<Subject>(
  entered: Subject,
  entry: EnteredTexts,
  { refuse }: Answers<Subject>,
  { settings, unknownItem }: ScanPlace<Subject>,
): Promise<boolean> {
  const { catalog, lot, rfid } = entry;
  const texts = [catalog, lot, rfid].filter(Boolean);
  if (texts.every((text) => isBarcode(text, settings()))) return true;
  const item = await identify(entry, settings(), unknownItem).catch(() => undefined);
  const isTag = rfid !== '' && !catalog && !lot;
  const known = isTag ? item : item && (await findInCatalog(item));
  const isHere = pageFramework.currentPage !== 'login';
  const text = known && message('msgEnterTyped', writtenText({ item: known }, rfid));
  const answer = text && isHere ? await ask({ text }) : -1;
  // The item is not in the catalog, or the user was signed out before answering.
  if (answer < 0)
    refuse(entered, message(known ? 'msgTypedNotEntered' : 'msgNotInCatalog', entryText(entry)));
  return answer === 0;
}
