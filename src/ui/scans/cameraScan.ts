/** The phone's camera in the place of a hand scanner: one item after another, until the user closes its view. */
import { createLabelWatch } from '../../bl/scans/labelWatch.ts';
import { type EnteredTexts, type ScanOutcome, unknownScannedItem } from '../../bl/scans/scannedItem.ts';
import { readLabels, readTags } from '../../bl/scans/stickers.ts';
import { showError } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { readScan, type ScanSettings } from '../../external/barcodes.ts';
import { device } from '../../platform/device.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { playBeside } from '../../platform/sounds.ts';
import { type CameraAnswer, openCameraView, soundOf } from '../camera/cameraView.ts';
import { type Written, writtenText } from './answers.ts';
import { isOnOneBox, nameImplant } from './oneBox.ts';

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

/** Closes the view with the sound of a refusal. A GTIN that the catalog lacks is named. */
function fail(error: unknown, { catalog }: EnteredTexts, { settings, unknownItem }: CameraScans): never {
  playBeside('audio/beep-invalid.mp3');
  // Entries of a case are refused with the number that a hand scanner's have.
  const isUnknown =
    error instanceof NumberedError && (error.number === unknownItem || error.number === unknownScannedItem);
  const scan = readScan(catalog, settings);
  if (!isUnknown || scan.kind !== 'GTIN') throw error;
  throw new NumberedError(unknownItem, `${error.text}\n${scan.gtin}`, { cause: error });
}

export async function scanWithCamera(scans: CameraScans): Promise<void> {
  requireWarned();
  const { settings, submit, mark } = scans;
  const watch = createLabelWatch(
    (codes, proximity) => readLabels(codes, { proximity, isReviewed: false }, settings),
    settings,
    async (texts) => isOnOneBox(await nameImplant(texts, settings, scans.unknownItem)),
  );

  async function enter(texts: EnteredTexts): Promise<CameraAnswer> {
    const outcome = await submit(texts).catch((error) => fail(error, texts, scans));
    if (outcome.result === 'refused') return fail(outcome.errors[0], texts, scans);
    if (outcome.result === 'written') return { text: writtenText(outcome), ...mark?.(outcome) };
    const { catalog, lotCode } = outcome.item;
    return { text: message('msgInvalidCatalogLotCodeList', catalog, lotCode), isRefusal: true };
  }

  await openCameraView({
    words() {
      const { waiting, ...advice } = watch.advice();
      const prompt = waiting ? `${label('lbl_lot_code')}: ${waiting}` : label('lbl_catalog_number');
      return { prompt, ...advice };
    },
    async onPicture(picture, now) {
      const texts = await watch.see(picture, now);
      return texts && enter(texts);
    },
  });
  const { alone, missed } = watch.leave();
  if (alone) {
    const answer = await enter(alone);
    if (answer.isRefusal) throw new NumberedError(2016, answer.text);
    playBeside(soundOf(answer));
  }
  if (missed.length === 0) return;
  throw new NumberedError(2027, [message('msgCanceledCameraScannedItem'), ...missed].join('\n'));
}

/** One RFID after another. Other codes in sight are passed over; a tag that is refused closes the view. */
export async function scanTagsWithCamera({ settings, submit }: CameraScans): Promise<void> {
  let errors: readonly NumberedError[] = [];
  const watch = createLabelWatch((codes) => readTags(codes, settings), settings);

  await openCameraView({
    words: () => ({ ...watch.advice(), prompt: label('txt_rfid') }),
    async onPicture(picture, now) {
      const texts = await watch.see(picture, now);
      if (!texts) return undefined;
      const outcome = await submit(texts);
      if (outcome.result === 'written') return { text: writtenText(outcome, texts.rfid) };
      if (outcome.result === 'refused') errors = outcome.errors;
      return { text: message('msgInvalidCatalogLotCodeList', texts.rfid, ''), isRefusal: true, isLast: true };
    },
  });
  for (const error of errors) await showError(error);
}
