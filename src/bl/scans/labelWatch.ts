/**
 * Decides which labels in the pictures of the live camera are added. The label in the middle is added once two pictures
 * show it completely. An item without its lot waits until the camera shows the lot. All times are in milliseconds.
 */
import { message } from '../../core/messages.ts';
import { fieldsOf, isMakersNumber, kindOf, type ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { lengthOf, type Point } from '../../external/reader/places.ts';
import type { Picture } from '../../external/reader/reader.ts';
import { createSight } from '../../external/reader/sight.ts';
import { areNear, contradicts, isSameNumber, type Label, type ReadCode } from './doubles.ts';
import { aloneText, waitingText } from './missingBarcode.ts';
import type { EnteredTexts } from './scannedItem.ts';

/** A label is added again if it was out of sight for this time. */
const outOfSightAfter = 1500;
/** The shortest time in which the user can replace one label with another. */
const shortestSwap = 600;
/**
 * The longest time that is counted between two pictures. Longer pauses occur only while the app is in the background.
 * They do not mean that the label was out of sight.
 */
const longestPause = 1000;
/**
 * One picture adds at most this much to the time for which a label was visible. Otherwise, a slow phone could accept a
 * doubtful label after two pictures.
 */
const longestLook = 250;
/**
 * How long a doubtful label must be visible. A label is doubtful if another of its barcodes may still appear and change
 * the result.
 */
const doubtfulFor = 300;
/**
 * The user is told after `patience` why a label is not added. A label that was visible for less than `shortestLook` is
 * not reported, because the camera only passed over it.
 */
const patience = 2000;
const shortestLook = 1000;

/** A label that waits for its lot or its number. */
interface Held {
  readonly label: Label;
  readonly since: number;
  /** When the label was last visible. */
  seen: number;
  /** The texts of other labels that were visible at the same time. */
  readonly strangeTexts: Set<string>;
  /** True if a label with this catalog number was added before. The next lot shows whether this label is new. */
  readonly isDoubtful: boolean;
}

/** The hints in the camera view. Each hint can be empty. */
export interface Advice {
  /** The catalog number that waits for its lot. */
  readonly waiting: string;
  /** Why the label in sight is not added. */
  readonly reason: string;
  /** Tells the user how to add another unit of the last item. */
  readonly counted: string;
}

export interface LabelWatch {
  advice(): Advice;
  /** Returns the texts of a label that must be added now. */
  see(picture: Picture, now: number): Promise<EnteredTexts | undefined>;
  /**
   * Called when the camera view closes. `missed` explains which labels were not added. `isLotMissing` is true if one of
   * them is an item without its lot. `alone` is an item to add without a lot, because some labels contain only a
   * catalog number.
   */
  leave(): {
    readonly missed: readonly string[];
    readonly isLotMissing: boolean;
    readonly alone?: EnteredTexts;
  };
}

const isItem = ({ says }: Label) => says === 'item' || says === 'text';

/** Uses `textOf` to say which barcode of the label is missing, unless the label cannot be added at all. */
function explain({ says, leftOut, catalog, lotCode }: Label, textOf: typeof waitingText): string {
  if (says === 'lot') return textOf({ kind: says, name: lotCode });
  return leftOut ?? textOf({ kind: says, name: catalog });
}

/**
 * Returns the label whose barcodes are clearly nearest to the middle of the picture. The barcodes need not be in the
 * middle, because they can be in a corner of the label. Returns undefined if all barcodes are far from the middle. A
 * reflection may then hide the intended box, and the barcodes may be on another box.
 */
function aimedAt(labels: readonly Label[], { width, height }: Picture): Label | undefined {
  const placeOf = ({ allCodes }: Label): Point => {
    const points = allCodes.flatMap(({ found }) => Object.values(found.corners));
    const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
    return {
      x: (Math.min(...xs) + Math.max(...xs) - width) / 2,
      y: (Math.min(...ys) + Math.max(...ys) - height) / 2,
    };
  };
  const farness = (label: Label) => Math.hypot(placeOf(label).x, placeOf(label).y);
  const [first, ...others] = labels.toSorted((one, other) => farness(one) - farness(other));
  if (!first) return undefined;
  const { x, y } = placeOf(first);
  /** Returns how far the middle of the picture is from `first` towards the other label: 0 at `first`, 0.5 halfway. */
  const shareTo = (other: Label) => {
    const [right, down] = [placeOf(other).x - x, placeOf(other).y - y];
    return -(x * right + y * down) / (right ** 2 + down ** 2);
  };
  // Ignore labels far from the middle. They usually appear only because the user takes another box away.
  const isNear = Math.abs(x) < width / 4 && Math.abs(y) < Math.min(width, height) / 4;
  return isNear && others.every((other) => other.says === 'lot' || shareTo(other) < 0.25) ? first : undefined;
}

const canBeLot = ({ says }: Label) => says === 'lot' || says === 'text';

export function createLabelWatch(
  read: (codes: readonly FoundCode[], proximity: number) => Promise<readonly Label[]>,
  settings: ScanSettings,
  isOnOneBox: (texts: EnteredTexts) => Promise<boolean> = async () => false,
): LabelWatch {
  const look = createSight();
  let clock = 0;
  let lastPicture = Number.NEGATIVE_INFINITY;
  let entered: { readonly label: Label; seen: number; isBack: boolean }[] = [];
  let held: Held | undefined;
  let missed: readonly Label[] = [];
  /** The label in the middle of the picture, if already added. */
  let shownAgain: Label | undefined;
  /** True if a lot fits the waiting item, but is too far away to be added at once. */
  let isLotApart = false;
  let labelSeenAt = 0;
  /** When it was last clear which label the user means. */
  let clearAt = 0;
  let misaimMessage = '';
  let agreed = { name: '', since: 0, seen: 0, pictures: 0 };

  const kindOfLabel = ({ allCodes }: Label) =>
    allCodes.map(({ text }) => kindOf(text, settings)).find((kind) => kind !== 'plain') ?? 'plain';

  /** True if both are the same label, even if different barcodes were read. */
  function isSame(one: Label, other: Label): boolean {
    if (one.texts.catalog && one.texts.catalog === other.texts.catalog && one.texts.lot === other.texts.lot) {
      return true;
    }
    if (contradicts(one, other, settings)) return false;
    const lot = other.says === 'text' ? other.catalog : other.lotCode;
    const isSameLot = lot !== '' && lot.toUpperCase() === one.lotCode.toUpperCase();
    return (
      isSameNumber(one, other) || (isSameLot && (canBeLot(other) || kindOfLabel(one) !== kindOfLabel(other)))
    );
  }

  /** True if the label was visible in two pictures and for the given time. A doubtful label needs more time. */
  function agree(label: Label, time = 0): boolean {
    const name = [label.catalog || label.texts.catalog || label.texts.rfid, label.lotCode].join('/');
    const isNew = name !== agreed.name || clock - agreed.seen > outOfSightAfter;
    const { since, pictures } = isNew ? { since: clock, pictures: 0 } : agreed;
    agreed = { name, since, seen: clock, pictures: pictures + 1 };
    const fields = label.codes.map(({ text }) => fieldsOf(text, settings)).join();
    const lacksSerial = fields.includes('lot') && !fields.includes('serial');
    const isPlain = kindOfLabel(label) === 'plain' && !label.texts.rfid;
    const isDoubtful = isPlain || (settings.useSerialNumberAsLotCode && lacksSerial);
    const seenFor = Math.min(clock - since, pictures * longestLook);
    return pictures > 0 && seenFor >= Math.max(time, isDoubtful ? doubtfulFor : 0);
  }

  function drop(): void {
    if (held && clock - held.since >= shortestLook) missed = [...missed, held.label];
    held = undefined;
  }

  /** Returns the waiting item with this lot, or undefined if the lot can belong to another visible label. */
  function withLot(lot: Label, labels: readonly Label[]): Label | undefined {
    const [code] = lot.codes;
    if (!held || !code || !isItem(held.label) || !canBeLot(lot) || isSame(held.label, lot)) return undefined;
    const { label } = held;
    const kind = kindOfLabel(lot);
    const canOwnLot = (one: Label) => one !== lot && one.says !== 'whole' && kindOfLabel(one) === kind;
    const hasRival = labels.some((one) => canOwnLot(one) && !isSame(label, one));
    if (hasRival || kind !== kindOfLabel(label)) return undefined;
    const texts = { ...label.texts, lot: code.text };
    const allCodes = [...label.allCodes, code];
    return { ...label, says: 'whole', allCodes, texts, lotCode: lot.lotCode || lot.catalog };
  }

  /**
   * True if the lot is on the same box as the waiting item. If the lot appeared after a pause or far from the number,
   * the user must confirm this, because a reflection can hide the number of another box.
   */
  async function isOwnLot(whole: Label, { seen, strangeTexts }: Held): Promise<boolean> {
    const isSure = clock - seen <= shortestSwap && !strangeTexts.has(whole.texts.lot);
    if (!agree(whole, isSure ? doubtfulFor : patience)) return false;
    if (isSure || (await isOnOneBox(whole.texts))) return true;
    drop();
    return false;
  }

  async function labelsIn(picture: Picture): Promise<readonly Label[]> {
    const codes = look(picture.codes, clock);
    const lengths = codes.map(({ corners }) => lengthOf({ from: corners.topLeft, to: corners.topRight }));
    const proximity = Math.max(...lengths) / 3;
    const labels = await read(codes, proximity);
    const clear = labels.filter((label) => kindOfLabel(label) !== 'plain');
    // Beside GS1 or HIBC barcodes, ignore plain barcodes, which repeat a part of the label or are from the hospital.
    return labels.filter(
      (label) =>
        clear.includes(label) || !clear.some((one) => areNear(one.allCodes, label.allCodes, proximity)),
    );
  }

  const findEntered = (label: Label) => entered.findLast((one) => isSame(one.label, label));

  function enter(label: Label): EnteredTexts {
    drop();
    entered = [...entered, { label, seen: clock, isBack: false }];
    missed = missed.filter((one) => !isSame(label, one));
    return label.texts;
  }

  function hold(label: Label, isDoubtful = false): void {
    const isHeld = held && (isSame(held.label, label) || (isItem(held.label) && canBeLot(label)));
    if (isHeld || !agree(label)) return;
    drop();
    held = { label, since: agreed.since, seen: clock, strangeTexts: new Set(), isDoubtful };
  }

  const reasonOf = ({ label }: Held) =>
    isLotApart ? message('msgLotApart', label.catalog) : explain(label, waitingText);

  /** Returns the key of a message, or an empty text if it is clear which label the user means. */
  function misaimOf(labels: readonly Label[], middle: Label | undefined): string {
    if (shownAgain || isLotApart || labels.every(findEntered)) return '';
    if (labels.filter(({ says }) => says !== 'lot').length > 1) return 'msgSeveralLabels';
    return middle ? '' : 'msgLabelAside';
  }

  return {
    advice() {
      const waiting = held && isItem(held.label) ? held.label.catalog : '';
      const missing = held && clock - held.since >= patience ? reasonOf(held) : '';
      const misplaced = clock - clearAt >= patience ? message(misaimMessage) : '';
      const counted = shownAgain ?? entered.at(-1)?.label;
      return {
        waiting,
        // Show only one reason, because more text would hide the picture.
        reason: misplaced || missing,
        counted: counted && !waiting ? message('msgCounted', counted.catalog) : '',
      };
    },

    async see(picture, now) {
      clock += Math.min(now - lastPicture, longestPause);
      lastPicture = now;
      const labels = await labelsIn(picture);
      const isShown = ({ found }: ReadCode) => picture.codes.includes(found);
      for (const label of labels.filter(({ allCodes }) => allCodes.some(isShown))) {
        // A visible lot can belong to the waiting item instead of a label that was already added.
        const isAwaited = held && !held.isDoubtful && label.says === 'lot';
        const before = isAwaited ? undefined : findEntered(label);
        if (!before) continue;
        before.isBack ||= clock - before.seen > shortestSwap;
        before.seen = clock;
      }
      entered = entered.filter(({ seen }) => clock - seen < outOfSightAfter);
      if (held?.isDoubtful && !findEntered(held.label)) drop();
      const isOwn = (label: Label) => held !== undefined && isSame(held.label, label);
      if (held && labels.some(isOwn)) {
        held.seen = clock;
        const strangers = labels.filter((label) => !isOwn(label));
        for (const { text } of strangers.flatMap(({ allCodes }) => allCodes)) held.strangeTexts.add(text);
      }

      const middle = aimedAt(labels, picture);
      const before = middle && findEntered(middle);
      shownAgain = before?.label;
      if (labels.length > 0) {
        labelSeenAt = clock;
        isLotApart = labels.some((label) => withLot(label, labels));
      }
      // Some pictures of a label cannot be read. So wait before the hint says that there is no label.
      if (clock === labelSeenAt || clock - labelSeenAt > shortestSwap)
        misaimMessage = misaimOf(labels, middle);
      if (!misaimMessage) clearAt = clock;
      if (!middle?.codes.every(isShown)) return undefined;
      if (before) {
        if (isItem(middle) && isSameNumber(before.label, middle)) {
          if (before.isBack) hold(middle, true);
        } else {
          before.isBack = false;
          if (held?.isDoubtful) held = undefined;
        }
        return undefined;
      }
      if (middle.says === 'whole') return agree(middle) ? enter(middle) : undefined;
      const whole = withLot(middle, labels);
      if (whole && held) return (await isOwnLot(whole, held)) ? enter(whole) : undefined;
      hold(middle);
      return undefined;
    },

    leave() {
      const last = held?.label;
      if (last && isItem(last)) missed = [...missed, last];
      else drop();
      const isAlone = held?.strangeTexts.size === 0 && isMakersNumber(last?.texts.catalog ?? '', settings);
      const lost = missed.filter((one) => !isAlone || one !== last);
      return {
        missed: [...new Set(lost.map((one) => explain(one, aloneText)))],
        isLotMissing: lost.some(({ says }) => says === 'item'),
        ...(last && isAlone && { alone: last.texts }),
      };
    },
  };
}
