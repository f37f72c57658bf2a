/**
 * From what the camera sees to entries, picture by picture. The label in the middle counts, once two pictures show it
 * whole; an item whose lot does not fit into the picture waits for it. All times are in milliseconds.
 */
import { message } from '../../core/messages.ts';
import { fieldsOf, isMakersNumber, kindOf, type ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { lengthOf, type Point } from '../../external/reader/places.ts';
import type { Picture } from '../../external/reader/reader.ts';
import { createSight } from '../../external/reader/sight.ts';
import { areNear, contradicts, isSameNumber, type Label, type ReadCode } from './doubles.ts';
import type { EnteredTexts } from './scannedItem.ts';

/** Then a label that was entered counts again. */
const outOfSightAfter = 1500;
/** What comes into sight after this can be another label. */
const shortestSwap = 600;
/** The slowest phone looks more often. Time in which the app was hidden is no time out of sight. */
const longestPause = 1000;
/** One picture shows no more than this. What is in doubt takes a slow phone as many pictures as others. */
const longestLook = 250;
/** So long must be seen what a barcode that is hidden now would change. */
const doubtfulFor = 300;
/** Then the user is told that a label is not whole, unless he has only passed it by. */
const patience = 2000;
const shortestLook = 1000;

/** A label that is not whole. */
interface Held {
  readonly label: Label;
  readonly since: number;
  /** When it was last in sight. */
  seen: number;
  /** Of the barcodes that were in sight beside it, and are not its own. */
  readonly strangeTexts: Set<string>;
  /** It can also be a part of the label that was entered. Then its lot will tell. */
  readonly isDoubtful: boolean;
}

/** What the view says besides what became of each label. Empty where there is nothing to say. */
export interface Advice {
  /** The item that waits for its lot. */
  readonly waiting: string;
  /** Why nothing is entered, for a user who would wait in vain. */
  readonly reason: string;
  /** Why what he shows now does not count once more. */
  readonly counted: string;
}

export interface LabelWatch {
  advice(): Advice;
  /** Gives what is to be entered now. */
  see(picture: Picture, now: number): Promise<EnteredTexts | undefined>;
  /** What was looked at in vain. A label can have nothing else than the number that its maker gives the item. */
  leave(): { readonly missed: readonly string[]; readonly alone?: EnteredTexts };
}

const isItem = ({ says }: Label) => says === 'item' || says === 'text';
const wordsFor = ({ says, leftOut, catalog, lotCode }: Label) =>
  says === 'lot' ? message('msgLotWithoutItem', lotCode) : (leftOut ?? message('msgItemWithoutLot', catalog));

/**
 * The label that is held in the middle. Its barcodes can stand in a corner of it: they need not be in the middle
 * themselves, but clearly nearer to it than those of any other label. Far from it they are those of another box, and the
 * one that is meant is in glare.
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
  /** How much of the way to the other label it is to the middle. */
  const shareTo = (other: Label) => {
    const [right, down] = [placeOf(other).x - x, placeOf(other).y - y];
    return -(x * right + y * down) / (right ** 2 + down ** 2);
  };
  // Farther from it, more boxes count that lie there when one is taken away than labels that are held.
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
  /** The entered label that is in the middle. */
  let shownAgain: Label | undefined;
  /** What can be the lot of the item that waits is in sight, too far from it for one label. */
  let isLotApart = false;
  /** When there was last a label in sight, when it was last clear which one is meant, and what is wrong since. */
  let labelAt = 0;
  let clearAt = 0;
  let misaim = '';
  let agreed = { name: '', since: 0, seen: 0, pictures: 0 };

  const kindOfLabel = ({ allCodes }: Label) =>
    allCodes.map(({ text }) => kindOf(text, settings)).find((kind) => kind !== 'plain') ?? 'plain';

  /** Also seen in part, or in other barcodes. */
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

  /** Whether it has been seen long enough: in two pictures, and for that time. */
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

  /** The item that waits, with a lot that nothing else in sight can own. */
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

  /** What comes after a pause, or lies far from the number, can be the lot of another box, whose number is in glare. */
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
    // A plain barcode beside others is the hospital's, or says in part what they say.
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
    isLotApart ? message('msgLotApart', label.catalog) : wordsFor(label);

  /** Nothing where it is clear which label is meant, or where none is new. */
  function misaimOf(labels: readonly Label[], middle: Label | undefined): string {
    if (shownAgain || isLotApart || labels.every(findEntered)) return '';
    if (labels.filter(({ says }) => says !== 'lot').length > 1) return 'msgSeveralLabels';
    return middle ? '' : 'msgLabelAside';
  }

  return {
    advice() {
      const waiting = held && isItem(held.label) ? held.label.catalog : '';
      const missing = held && clock - held.since >= patience ? reasonOf(held) : '';
      const misplaced = clock - clearAt >= patience ? message(misaim) : '';
      const counted = shownAgain ?? entered.at(-1)?.label;
      return {
        waiting,
        // One at a time: more would cover the picture.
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
        // While an item waits, the lot can be its own.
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
        labelAt = clock;
        isLotApart = labels.some((label) => withLot(label, labels));
      }
      // Not every picture of a label can be read.
      if (clock === labelAt || clock - labelAt > shortestSwap) misaim = misaimOf(labels, middle);
      if (!misaim) clearAt = clock;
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
      const words = missed.filter((one) => !isAlone || one !== last).map(wordsFor);
      return { missed: [...new Set(words)], ...(last && isAlone && { alone: last.texts }) };
    },
  };
}
