/** Scans items with the phone's camera, one after another, until the user closes the camera view. */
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
import { invalidText, type Written, writtenText } from './answers.ts';
import { isOnOneBox, nameImplant } from './oneBox.ts';

interface CameraScans {
  readonly settings: ScanSettings;
  /** The message number for a GTIN that is not in the catalog. */
  readonly unknownItem: number;
  readonly submit: (entry: EnteredTexts) => Promise<ScanOutcome>;
  /** Changes how the camera view reports an item, for example with another sound if the item has expired. */
  readonly mark?: (written: Written) => Omit<CameraAnswer, 'text'>;
}

const minRequirement = { Android: 'Android 5.1', iOS: 'iOS 11', PC: '' };

/** When the camera is opened for the first time on a device, throws a message about what the camera can do. */
function requireWarned(): void {
  if (localEntries.getItem('cameraWarning') === '1') return;
  localEntries.setItem('cameraWarning', '1');
  const text = message('msgCameraScanningDisclaimer').replace('*OS*', minRequirement[device.platform]);
  throw new NumberedError(2026, text);
}

/** Throws the error, which closes the camera view. If the GTIN is not in the catalog, adds the GTIN to the message. */
function fail(error: unknown, { catalog }: EnteredTexts, { settings, unknownItem }: CameraScans): never {
  playBeside('audio/beep-invalid.mp3');
  // `submit` refuses an unknown GTIN with the number `unknownScannedItem` for a case, and `unknownItem` for a count.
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
    return { text: invalidText(outcome.item), isRefusal: true };
  }

  await openCameraView({
    words() {
      const { waiting, ...advice } = watch.advice();
      const prompt = waiting ? message('msgLotOf', waiting) : label('lbl_catalog_number');
      return { prompt, ...advice };
    },
    async onPicture(picture, now) {
      const texts = await watch.see(picture, now);
      return texts && enter(texts);
    },
  });
  const { alone, missed, isLotMissing } = watch.leave();
  if (alone) playBeside(soundOf(await enter(alone)));
  if (missed.length === 0) return;
  const lines = [...(isLotMissing ? [message('msgCanceledCameraScannedItem')] : []), ...missed];
  throw new NumberedError(2027, lines.join('\n'));
}

/** Ignores all codes except RFID tags. The camera view closes if a tag is refused. */
export async function scanTagsWithCamera({ settings, submit }: CameraScans): Promise<void> {
  let errors: readonly NumberedError[] = [];
  const watch = createLabelWatch((codes) => readTags(codes, settings), settings);

  await openCameraView({
    // Each tag belongs to one unit only, so the user cannot add another unit with the same tag.
    words: () => ({ ...watch.advice(), prompt: label('txt_rfid'), counted: '' }),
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
