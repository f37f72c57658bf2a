/**
 * From what the camera sees to entries, picture by picture. The label in the middle counts, once two pictures show it
 * whole; an item whose lot does not fit into the picture waits for it. All times are in milliseconds.
 */
import { message } from '../../core/messages.ts';
import { fieldsOf, isMakersNumber, kindOf, type ScanSettings } from '../../external/barcodes.ts';
import type { FoundCode } from '../../external/reader/findings.ts';
import { lengthOf } from '../../external/reader/places.ts';
import type { Picture } from '../../external/reader/reader.ts';
import { createSight } from '../../external/reader/sight.ts';
import { areNear, contradicts, isSameNumber, type Label, type ReadCode } from './doubles.ts';
import type { EnteredTexts } from './scannedItem.ts';

/** Then a label that was entered counts again. */
const outOfSightAfter = 1500;
/** Time in which nobody looked, because the last label was being worked off, is no time out of sight. */
const longestPause = 250;
/** So long must be seen what a barcode that is hidden now would change. */
const doubtfulFor = 300;
/** Then the user is told that a label is not whole, unless he has only passed it by. */
const patience = 2000;
const shortestLook = 1000;

/** A label that is not whole. */
interface Held {
  readonly label: Label;
  readonly since: number;
  /** Of the barcodes that were in sight beside it, and are not its own. */
  readonly strangeTexts: Set<string>;
}

export interface LabelWatch {
  /** The item that waits for its lot. */
  waiting(): string;
  /** Why nothing is entered, for a user who would wait in vain. */
  reason(): string;
  /** Gives what is to be entered now. */
  see(picture: Picture, now: number): Promise<EnteredTexts | undefined>;
  /** What was looked at in vain. A label can have nothing else than the number that its maker gives the item. */
  leave(): { readonly missed: readonly string[]; readonly alone?: EnteredTexts };
}

const isItem = ({ says }: Label) => says === 'item' || says === 'text';
const wordsFor = ({ leftOut, catalog }: Label) => leftOut ?? message('msgItemWithoutLot', catalog);

/** The one at the mark in the middle. Anywhere, where it is the only one. */
function aimedAt(labels: readonly Label[], { width, height }: Picture): Label | undefined {
  function gapTo({ allCodes }: Label): number {
    const points = allCodes.flatMap(({ found }) => Object.values(found.corners));
    const [xs, ys] = [points.map(({ x }) => x - width / 2), points.map(({ y }) => y - height / 2)];
    return Math.max(Math.min(...xs), -Math.max(...xs), Math.min(...ys), -Math.max(...ys));
  }
  const [first] = labels.toSorted((one, other) => gapTo(one) - gapTo(other));
  const isAlone = labels.every((label) => label === first || label.says === 'lot');
  return first && (isAlone || gapTo(first) < Math.min(width, height) / 25) ? first : undefined;
}

const canBeLot = ({ says }: Label) => says === 'lot' || says === 'text';

export function createLabelWatch(
  read: (codes: readonly FoundCode[], proximity: number) => Promise<readonly Label[]>,
  settings: ScanSettings,
): LabelWatch {
  const look = createSight();
  let clock = 0;
  let lastPicture = Number.NEGATIVE_INFINITY;
  let entered: { readonly label: Label; seen: number }[] = [];
  let held: Held | undefined;
  let missed: readonly Label[] = [];
  /** When it was last clear which label is meant. */
  let clearAt = 0;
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

  /** Whether it has been seen long enough. */
  function agree(label: Label, isDoubtful = false): boolean {
    const name = [label.catalog || label.texts.catalog || label.texts.rfid, label.lotCode].join('/');
    const isNew = name !== agreed.name || clock - agreed.seen > outOfSightAfter;
    const { since, pictures } = isNew ? { since: clock, pictures: 0 } : agreed;
    agreed = { name, since, seen: clock, pictures: pictures + 1 };
    const fields = label.codes.map(({ text }) => fieldsOf(text, settings)).join();
    const lacksSerial = fields.includes('lot') && !fields.includes('serial');
    const isPlain = kindOfLabel(label) === 'plain' && !label.texts.rfid;
    const isLate = isDoubtful || isPlain || (settings.useSerialNumberAsLotCode && lacksSerial);
    return pictures > 0 && (!isLate || clock - since >= doubtfulFor);
  }

  function drop(): void {
    if (held && clock - held.since >= shortestLook) missed = [...missed, held.label];
    held = undefined;
  }

  /** The item that waits, with a lot that nothing else in sight can own. */
  function withLot(lot: Label, labels: readonly Label[]): Label | undefined {
    const [code] = lot.codes;
    if (!held || !code || !isItem(held.label) || !canBeLot(lot) || isSame(held.label, lot)) return undefined;
    const { label, strangeTexts } = held;
    const kind = kindOfLabel(lot);
    const isAlone = labels.every((one) => one === lot || kindOfLabel(one) !== kind);
    if (!isAlone || kind !== kindOfLabel(label) || strangeTexts.has(code.text)) return undefined;
    const texts = { ...label.texts, lot: code.text };
    const allCodes = [...label.allCodes, code];
    return { ...label, says: 'whole', allCodes, texts, lotCode: lot.lotCode || lot.catalog };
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
    entered = [...entered, { label, seen: clock }];
    missed = missed.filter((one) => !isSame(label, one));
    return label.texts;
  }

  function hold(label: Label): void {
    const isHeld = held && (isSame(held.label, label) || (isItem(held.label) && canBeLot(label)));
    if (isHeld || !agree(label)) return;
    drop();
    held = { label, since: agreed.since, strangeTexts: new Set() };
  }

  return {
    waiting: () => (held && isItem(held.label) ? held.label.catalog : ''),
    reason() {
      const missing = held && clock - held.since >= patience ? wordsFor(held.label) : '';
      const crowd = clock - clearAt >= patience ? message('msgSeveralLabels') : '';
      return `${missing} ${crowd}`.trim();
    },

    async see(picture, now) {
      clock += Math.min(now - lastPicture, longestPause);
      lastPicture = now;
      const labels = await labelsIn(picture);
      const isShown = ({ found }: ReadCode) => picture.codes.includes(found);
      for (const label of labels.filter(({ allCodes }) => allCodes.some(isShown))) {
        // While an item waits, the lot can be its own.
        const before = held && label.says === 'lot' ? undefined : findEntered(label);
        if (before) before.seen = clock;
      }
      entered = entered.filter(({ seen }) => clock - seen < outOfSightAfter);
      const isOwn = (label: Label) => held !== undefined && isSame(held.label, label);
      const strangers = labels.some(isOwn) ? labels.filter((label) => !isOwn(label)) : [];
      for (const { text } of strangers.flatMap(({ allCodes }) => allCodes)) held?.strangeTexts.add(text);

      const middle = aimedAt(labels, picture);
      const isOnly = labels.filter(({ says }) => says !== 'lot').length < 2;
      if (isOnly || (middle && findEntered(middle))) clearAt = clock;
      if (!middle?.codes.every(isShown) || findEntered(middle)) return undefined;
      const whole = middle.says === 'whole' ? middle : withLot(middle, labels);
      if (whole) return agree(whole, whole !== middle) ? enter(whole) : undefined;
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
