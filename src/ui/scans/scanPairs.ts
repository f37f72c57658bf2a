/**
 * The number and the lot of an implant, scanned one after the other. The first waits for the second.
 * `bl/scans/scanOrder.ts` says what comes of each scan; here its user hears of it, and says whether both are on one box.
 */
import { type EnteredTexts, isWholeItem, noTexts, readOne } from '../../bl/scans/scannedItem.ts';
import { scannerOptions } from '../../bl/scans/scannerOptions.ts';
import { nothingYet, type Scan, type Scanned, type Step, take, textsOf } from '../../bl/scans/scanOrder.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { type ItemTexts, withoutSeparators } from '../../external/barcodes.ts';
import { playBeside } from '../../platform/sounds.ts';
import type { Answers } from './answers.ts';
import { isOnOneBox, nameImplant } from './oneBox.ts';
import { isTyped, itemFields, type ScanPlace, type ScanRecord } from './scanRecord.ts';

const fieldOf = ({ kind }: Scan) => (kind === 'lot' ? 'lot' : 'catalog');

/** The one text is for a lot, the other for a number. */
const say = (ofLot: string, ofNumber: string) => (scan: Scan) =>
  message(scan.kind === 'lot' ? ofLot : ofNumber, scan.name);
const earlyText = say('msgLotIsEarly', 'msgItemIsEarly');
const aloneText = say('msgLotWithoutItem', 'msgItemWithoutLot');
const twiceText = say('msgItemScannedTwice', 'msgItemScannedTwice');

export function scanPairs<Subject>(
  { isShown, answer, refuse, withdraw }: Answers<Subject>,
  { settings, unknownItem, onMissed }: ScanPlace<Subject>,
) {
  let scanned = nothingYet;
  let isAsking = false;

  /** What is said of a scan that waits goes with it. */
  function setScanned(next: Scanned): void {
    const { first } = scanned;
    scanned = next;
    if (first && first !== next.first) withdraw(earlyText(first));
  }

  /** What the user has taken out of its field waits no longer. */
  function dropRemoved({ texts, written }: ScanRecord): void {
    const { first, made } = scanned;
    const field = first && fieldOf(first);
    if (field && written[field] && texts[field] !== written[field]) setScanned({ made });
  }

  /** What the fields hold. No tag takes what can be a lot that waits for its number. */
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

  /**
   * Shows the text like a refusal, but plays the attention sound. After the refusal sound, users scan the box again, and
   * the box would count twice.
   */
  function callAttention(text: string): void {
    answer(text, 'refusal');
    playBeside('audio/beep-warning.wav');
  }

  const nameOf = (texts: ItemTexts) => nameImplant(texts, settings(), unknownItem);

  /** Its user hears that he is asked. What he scans meanwhile waits for its turn. */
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
      // What it was waiting for has come.
      if (scanned.first) withdraw(earlyText(scanned.first));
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
    if (early && isShown(entered)) callAttention(earlyText(early));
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
      // A whole barcode has no lot that could follow.
      return { kind: 'refused', text, name: text, lot: isWholeItem(text, settings()) ? text : undefined };
    }
  }

  return {
    dropRemoved,

    /** As it will be named if it is not entered. */
    async nameScan(text: string): Promise<string> {
      const scan = await readOne(text, settings(), unknownItem).catch(() => undefined);
      return scan ? [scan.name, scan.lot].filter(Boolean).join(', ') : withoutSeparators(text);
    },

    /** For a number or lot that has been entered another way. */
    drop(text: string): void {
      if (text.toUpperCase() === scanned.first?.name) setScanned({ made: scanned.made });
    },

    takeEntry,
    read,

    /** Until the user answers, no scan is worked off. */
    isAsking: () => isAsking,

    /** What waits, as its field shows it. */
    waiting: () => scanned.first && { [fieldOf(scanned.first)]: scanned.first.name },

    /** Gives the implant that the scan completes. */
    add: (entered: Subject, scan: Scan) => follow(entered, take(scan, scanned, scannerOptions.isLotFirst)),

    /** For a text that nothing can follow. */
    async refuseAlone(entered: Subject, text: string): Promise<void> {
      const scan = await read(entered, text);
      if (scan.kind !== 'refused') refuse(entered, aloneText(scan));
    },

    /** For whoever leaves: names what waits in vain, and gives what he has typed. */
    async end(entered: Subject, before: ScanRecord): Promise<EnteredTexts> {
      const last = isTyped(before) ? takeEntry(before) : noTexts;
      const { first, made } = scanned;
      setScanned(nothingYet);
      if (!first) return last;
      // One scan was missed, and perhaps not this one: the implants before it may have the lots of other boxes.
      const names = (await Promise.all(made.map(textsOf).map(nameOf))).join('\n');
      refuse(entered, [aloneText(first), ...(names ? [message('msgCheckLots', names)] : [])].join('\n'));
      return last;
    },
  };
}
