/**
 * Asks whether to add an item that the user has typed, but not added before leaving the page. Without an answer, a
 * message says that the item was not added.
 */
import { type EnteredTexts, findInCatalog, identify } from '../../bl/scans/scannedItem.ts';
import { unreadNotices } from '../../bl/unreadNotices.ts';
import { ask } from '../../core/dialogs.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { isBarcode } from '../../external/barcodes.ts';
import { type Answers, itemText } from './answers.ts';
import { entryText, type ScanPlace } from './scanRecord.ts';

/** Stores `notice` until the user answers, because the phone may close the app before. */
async function askOrKeep(text: string, notice: NumberedError): Promise<number> {
  const user = currentSession.select();
  unreadNotices.keep(user, notice).catch(log);
  const answer = await ask({ text });
  if (answer >= 0) await unreadNotices.remove(user, notice).catch(log);
  return answer;
}

export async function isMeant<Subject>(
  entered: Subject,
  entry: EnteredTexts,
  { refuse, refusalOf }: Answers<Subject>,
  { settings, unknownItem }: ScanPlace<Subject>,
): Promise<boolean> {
  const { catalog, lot, rfid } = entry;
  const texts = [catalog, lot, rfid].filter(Boolean);
  if (texts.every((text) => isBarcode(text, settings()))) return true;
  const item = await identify(entry, settings(), unknownItem).catch(() => undefined);
  const isTag = rfid !== '' && !catalog && !lot;
  const known = isTag ? item : item && (await findInCatalog(item));
  const isHere = pageFramework.currentPage !== 'login';
  const text = known && message('msgEnterTyped', itemText(known, rfid));
  const refusal = message(known ? 'msgTypedNotEntered' : 'msgNotInCatalog', entryText(entry));
  const answer = text && isHere ? await askOrKeep(text, refusalOf(entered, refusal)) : -1;
  // The item is not in the catalog, or the user was signed out before answering.
  if (answer < 0) refuse(entered, refusal);
  return answer === 0;
}
