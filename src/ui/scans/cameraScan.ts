/** The phone's camera in the place of a hand scanner: one item after another, until the user closes its view. */
import {
  type EnteredTexts,
  identify,
  isWholeItem,
  type ScanOutcome,
  unknownScannedItem,
} from '../../bl/scans/scannedItem.ts';
import { showError } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { readRFID } from '../../core/text.ts';
import {
  areOfTwoItems,
  hasBetterLot,
  isBarcode,
  isMakersNumber,
  isSameItem,
  namesItem,
  readScan,
  type ScanSettings,
} from '../../external/barcodes.ts';
import { device } from '../../platform/device.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { playBeside } from '../../platform/sounds.ts';
import {
  type CameraAnswer,
  openCameraView,
  type PassedOver,
  type Sight,
  soundOf,
} from '../camera/cameraView.ts';
import { type Written, writtenText } from './answers.ts';

interface CameraScans {
  readonly settings: ScanSettings;
  /** The number of the message about a GTIN that the catalog lacks. */
  readonly unknownItem: number;
  readonly submit: (entry: EnteredTexts) => Promise<ScanOutcome>;
  /** What the answer about an item has beside its words. */
  readonly mark?: (written: Written) => Omit<CameraAnswer, 'text'>;
}

const minRequirement = { Android: 'Android 5.1', iOS: 'iOS 11', PC: '' };

/** The first tap on a device only says what to expect of the camera. */
function requireWarned(): void {
  if (localEntries.getItem('cameraWarning') === '1') return;
  localEntries.setItem('cameraWarning', '1');
  const text = message('msgCameraScanningDisclaimer').replace('*OS*', minRequirement[device.platform]);
  throw new NumberedError(2026, text);
}

export async function scanWithCamera({ settings, unknownItem, submit, mark }: CameraScans): Promise<void> {
  requireWarned();
  /** An item whose lot is still to come. */
  let waiting: { readonly scan: string; readonly catalog: string } | undefined;
  /** By which barcodes each item was entered. */
  const entered: (readonly string[])[] = [];

  /** Many labels say the same in a second kind of barcode, which must not become a second unit. */
  const isOfEnteredItem = (text: string, { taken }: Sight) =>
    entered.some(
      (codes) =>
        codes.some((code) => taken.includes(code)) &&
        !codes.some((code) => areOfTwoItems(code, text, settings)),
    );

  function isLotFor(item: string, text: string): boolean {
    if (isWholeItem(text, settings) && isSameItem(item, text, settings)) return true;
    // A plain number can come into sight again, and looks like a lot.
    return text !== item && !namesItem(text, settings);
  }

  /** Nothing tells then whose lot it is, until the user holds the camera closer. */
  const hasSecondLabel = (item: string, lot: string, { others }: Sight) =>
    others.some((other) => [item, lot].some((own) => areOfTwoItems(own, other, settings)));

  async function enter(catalog: string, lot: string): Promise<CameraAnswer> {
    const outcome = await submit({ catalog, lot, rfid: '' });
    waiting = undefined;
    if (outcome.result === 'refused') throw outcome.errors[0];
    if (outcome.result === 'written') {
      entered.push([catalog, lot]);
      return { text: writtenText(outcome), ...mark?.(outcome) };
    }
    const { item } = outcome;
    return { text: message('msgInvalidCatalogLotCodeList', item.catalog, item.lotCode), isRefusal: true };
  }

  async function take(text: string, sight: Sight): Promise<CameraAnswer | PassedOver | undefined> {
    const [first = '', second, ...more] = text.split('\r');
    if (second !== undefined && more.length === 0) return enter(first, second);
    const scan = readScan(text, settings);
    const { kind } = scan;
    if (kind === 'unreadable') {
      const isEntered = isOfEnteredItem(text, sight);
      return isEntered ? undefined : { reason: message('msgUnreadableBarcode', scan.gtin) };
    }
    const isSecondChoice = sight.others.some((other) => hasBetterLot(text, other, settings));
    if (kind === 'other' || isSecondChoice) return undefined;
    if (waiting) {
      if (!isLotFor(waiting.scan, text)) return undefined;
      if (hasSecondLabel(waiting.scan, text, sight)) return { reason: message('msgSeveralLabels') };
      return enter(waiting.scan, text);
    }
    if (kind === 'lot' || (kind !== 'text' && isOfEnteredItem(text, sight))) return undefined;
    if (isWholeItem(text, settings)) return enter(text, '');
    const item = await identify({ catalog: text, lot: '' }, settings, unknownItem);
    waiting = { scan: text, catalog: item?.catalog ?? text };
    return { text: waiting.catalog, isHalf: true };
  }

  /** A label can have nothing else than the number that its maker gives the item. */
  async function enterAlone(number: string): Promise<void> {
    const answer = await enter(number, '');
    if (answer.isRefusal) throw new NumberedError(2016, answer.text);
    playBeside(soundOf(answer));
  }

  /** A failure is heard, and names the GTIN that the catalog lacks. */
  async function attempt<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
    try {
      return await work();
    } catch (error) {
      waiting = undefined;
      playBeside('audio/beep-invalid.mp3');
      // Entries of a case are refused with the number that a hand scanner's have.
      const isUnknown =
        error instanceof NumberedError &&
        (error.number === unknownItem || error.number === unknownScannedItem);
      const scan = readScan(text, settings);
      if (!isUnknown || scan.kind !== 'GTIN') throw error;
      throw new NumberedError(unknownItem, `${error.text}\n${scan.gtin}`, { cause: error });
    }
  }

  await openCameraView({
    prompt: () => (waiting ? `${label('lbl_lot_code')}: ${waiting.catalog}` : label('lbl_catalog_number')),
    onCode: (text, sight) => attempt(text, () => take(text, sight)),
  });
  const left = waiting?.scan ?? '';
  if (isMakersNumber(left, settings)) await attempt(left, () => enterAlone(left));
  if (waiting) throw new NumberedError(2027, message('msgCanceledCameraScannedItem'));
}

interface TagScans {
  readonly settings: ScanSettings;
  readonly submit: (entry: EnteredTexts) => Promise<ScanOutcome>;
}

/** One RFID after another. Other codes in sight are passed over; a tag that is refused closes the view. */
export async function scanTagsWithCamera({ settings, submit }: TagScans): Promise<void> {
  let errors: readonly NumberedError[] = [];

  async function onCode(text: string): Promise<CameraAnswer | undefined> {
    if (readRFID(text) === undefined || isBarcode(text, settings)) return undefined;
    const outcome = await submit({ catalog: '', lot: '', rfid: text });
    if (outcome.result === 'written') return { text: writtenText(outcome, text) };
    if (outcome.result === 'refused') errors = outcome.errors;
    return { text: message('msgInvalidCatalogLotCodeList', text, ''), isRefusal: true, isLast: true };
  }

  await openCameraView({ prompt: () => label('txt_rfid'), onCode });
  for (const error of errors) await showError(error);
}
