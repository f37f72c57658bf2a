/**
 * Combines the catalog number and the lot of a box, which the user scans one after the other. `bl/scans/scanOrder.ts`
 * decides which scans belong together. This file shows the results, and asks the user.
 */
import { aloneText, waitingText } from '../../bl/scans/missingBarcode.ts';
import { type EnteredTexts, isWholeItem, noTexts, readOne } from '../../bl/scans/scannedItem.ts';
import { scannerOptions } from '../../bl/scans/scannerOptions.ts';
import { nothingYet, type Scan, type Scanned, type Step, take, textsOf } from '../../bl/scans/scanOrder.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { type ItemTexts, withoutSeparators } from '../../external/barcodes.ts';
import type { Answers } from './answers.ts';
import { isOnOneBox, nameImplant } from './oneBox.ts';
import { isTyped, itemFields, type ScanPlace, type ScanRecord } from './scanRecord.ts';

const fieldOf = ({ kind }: Scan) => (kind === 'lot' ? 'lot' : 'catalog');

const twiceText = ({ name }: Scan) => message('msgItemScannedTwice', name);

export function scanPairs<Subject>(
  { isShown, callAttention, refuse, withdraw }: Answers<Subject>,
  { settings, unknownItem, onMissed }: ScanPlace<Subject>,
) {
  let scanned = nothingYet;
  let isAsking = false;

  /** Removes the line about a scan that no longer waits for its lot or number. */
  function setScanned(next: Scanned): void {
    const { first } = scanned;
    scanned = next;
    if (first && first !== next.first) withdraw(waitingText(first));
  }

  /** Forgets a scan that waits for its lot or number if the user has removed its text from the field. */
  function dropRemoved({ texts, written }: ScanRecord): void {
    const { first, made } = scanned;
    const field = first && fieldOf(first);
    if (field && written[field] && texts[field] !== written[field]) setScanned({ made });
  }

  /**
   * Returns the texts in the fields as one entry. If they include an RFID tag, leaves out a scan that can be a lot.
   * This scan still waits for its catalog number.
   */
  function takeEntry(record: ScanRecord): EnteredTexts {
    dropRemoved(record);
    const { texts, written } = record;
    const { first, made } = scanned;
    const field = first ? fieldOf(first) : 'catalog';
    if (!first || texts[field] !== written[field]) return { ...texts, typed: itemFields };
    const isLeft = first.kind !== 'number' && texts.rfid !== '';
    if (!isLeft) setScanned({ made });
    return { ...texts, [field]: isLeft ? '' : first.text, typed: itemFields.filter((one) => one !== field) };
  }

  const nameOf = (texts: ItemTexts) => nameImplant(texts, settings(), unknownItem);

  async function askAbout(entered: Subject, texts: ItemTexts): Promise<boolean> {
    const name = await nameOf(texts);
    if (!isShown(entered)) return false;
    callAttention(name);
    isAsking = true;
    const isOne = await isOnOneBox(name, true);
    isAsking = false;
    withdraw(name);
    return isOne;
  }

  async function follow(entered: Subject, step: Step): Promise<ItemTexts | undefined> {
    const { next, implant, alone = [], early, repeated, question } = step;
    if (question) {
      // Remove the line that asked the user to scan the second barcode.
      if (scanned.first) withdraw(waitingText(scanned.first));
      const isOne = await askAbout(entered, textsOf(question.implant));
      if (isOne) scannerOptions.isLotFirst = question.isLotFirst;
      return follow(entered, isOne ? question.yes : question.no);
    }
    setScanned(next);
    for (const scan of alone) {
      withdraw(twiceText(scan));
      refuse(entered, aloneText(scan));
      onMissed?.();
    }
    if (early && isShown(entered)) callAttention(waitingText(early));
    if (repeated) refuse(entered, twiceText(repeated));
    return implant && textsOf(implant);
  }

  async function read(entered: Subject, text: string): Promise<Scan> {
    try {
      return await readOne(text, settings(), unknownItem);
    } catch (error) {
      const known = error instanceof NumberedError ? error : new NumberedError(undefined, String(error));
      refuse(entered, `${withoutSeparators(text)}\n${known.text}`, known.number);
      onMissed?.();
      // If the refused barcode contains a lot, no separate lot will follow.
      return { kind: 'refused', text, name: text, lot: isWholeItem(text, settings()) ? text : undefined };
    }
  }

  return {
    dropRemoved,

    /** Returns the name of a scan for messages, for example "VPK-F03, L7". */
    async nameScan(text: string): Promise<string> {
      const scan = await readOne(text, settings(), unknownItem).catch(() => undefined);
      return scan ? [scan.name, scan.lot].filter(Boolean).join(', ') : withoutSeparators(text);
    },

    /**
     * If a scan of `text` still waits for its lot or number, forgets this scan, because the camera has added the whole
     * item.
     */
    drop(text: string): void {
      if (text.toUpperCase() === scanned.first?.name) setScanned({ made: scanned.made });
    },

    takeEntry,
    read,

    /** True while a question is open. Scans are not processed until the user has answered. */
    isAsking: () => isAsking,

    /** Returns the scan that waits for its lot or number, for example `{ catalog: 'VPK-F03' }`. */
    waiting: () => scanned.first && { [fieldOf(scanned.first)]: scanned.first.name },

    /** Returns the catalog number and the lot once both were scanned. */
    add: (entered: Subject, scan: Scan) => follow(entered, take(scan, scanned, scannerOptions.isLotFirst)),

    /** Reports that an entry was not added, because its lot or its catalog number is missing. */
    async refuseAlone(entered: Subject, { catalog, lot }: ItemTexts): Promise<void> {
      const scan = await read(entered, catalog || lot);
      if (scan.kind === 'refused') return;
      // The field shows whether a plain text is a number or a lot.
      const kind = scan.kind !== 'text' ? scan.kind : catalog ? 'number' : 'lot';
      refuse(entered, aloneText({ ...scan, kind }));
    },

    /**
     * Called when the user leaves the page. If the last scan still lacks its lot or number, reports this scan as not
     * added. Returns the typed texts.
     */
    async end(entered: Subject, before: ScanRecord): Promise<EnteredTexts> {
      const last = isTyped(before) ? takeEntry(before) : noTexts;
      const { first, made } = scanned;
      setScanned(nothingYet);
      if (!first) return last;
      // The user may have missed a scan of an earlier box, so the boxes after that box can have wrong lots.
      const names = (await Promise.all(made.map(textsOf).map(nameOf))).join('\n');
      refuse(entered, [aloneText(first), ...(names ? [message('msgCheckLots', names)] : [])].join('\n'));
      return last;
    },
  };
}
