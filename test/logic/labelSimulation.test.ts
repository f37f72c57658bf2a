/**
 * Sequences of labels at random: of all kinds, alone or among others, with barcodes that are hidden for a moment or for
 * long, and swapped quickly. `FILMS=1000 npx vitest run labelSimulation` plays more of them, and tells which went wrong.
 */
import { beforeAll, expect, test } from 'vitest';
import type { FoundCode } from '../../src/external/reader/findings.ts';
import { foundAt, inOneLine, item, type Label, lot, plain, whole } from '../labels.ts';
import { type Frame, fillCatalog, play, size } from './labelFilm.ts';
import { randomNumbers } from './randomNumbers.ts';

beforeAll(fillCatalog);

const numbers = ['F01', 'F02', 'F03', 'F04', 'F05', 'F06', 'T01', 'T02', 'T03'].map((end) => `VPK-${end}`);

const prints: readonly ((number: string, lotCode: string) => Label)[] = [
  (number, lotCode) => [whole(number, lotCode)],
  (number, lotCode) => [whole(number, lotCode), plain(number)],
  (number, lotCode) => [whole(number, lotCode), plain(number), plain(lotCode)],
  (number, lotCode) => [whole(number, lotCode), ['qrcode', 'https://example.com/ifu']],
  (number, lotCode) => [inOneLine(number, lotCode)],
  (number, lotCode) => [item(number), lot(lotCode)],
  (number, lotCode) => [plain(number), item(number), lot(lotCode)],
  (number, lotCode) => [plain('40718823'), item(number), lot(lotCode)],
  (number, lotCode) => [item(number), lot(lotCode), whole(number, lotCode, '(21)S1')],
  (number, lotCode) => [['gs1-128', `(240)${number}`], lot(lotCode)],
  // HIBC has no room for the sign in the number.
  (number, lotCode) => [plain(`+H123${number.replace('-', '')}1C`), plain(`+$${lotCode}LC`)],
  (number, lotCode) => [plain(number), plain(lotCode)],
];

interface Shown {
  readonly unit: string;
  /** When a picture showed all of it for the first time, and how often one did. */
  wholeAt?: number;
  wholePictures: number;
}

const named = (unit: string) => unit.replace('-', '');

/** Six labels come into the middle one after the other. */
function makeFilm(seed: number) {
  const random = randomNumbers(seed);
  const between = (from: number, to: number) => from + random() * (to - from);
  const pick = <Value>(list: readonly Value[]): Value => list[Math.floor(random() * list.length)] as Value;
  const frames: Frame[] = [];
  const shown: Shown[] = [];
  const printed = new Set<string>();
  const pause = between(70, 220);
  const hiddenShare = pick([0, 0.1, 0.3]);
  const onlyPrint = random() < 0.5 ? pick(prints) : undefined;
  let now = 0;

  function print(number: string): { readonly unit: string; readonly label: Label } {
    const lotCode = `L${100 + printed.size}`;
    const unit = named(`${number}/${lotCode}`);
    printed.add(unit);
    return { unit, label: (onlyPrint ?? pick(prints))(number, lotCode) };
  }

  let number = pick(numbers);
  for (let count = 0; count < 6; count++) {
    if (random() < 0.7) number = pick(numbers);
    const bars = between(35, 70);
    const gap = bars * between(0.25, 0.8);
    const lay = (label: Label, left: number, top: number): FoundCode[] => {
      let next = top;
      return label.map((code) => {
        const found = foundAt(code, left, next, bars);
        next = found.corners.bottomLeft.y + gap;
        return found;
      });
    };
    const { unit, label } = print(number);
    const flat = lay(label, 0, 0);
    const height = flat.at(-1)?.corners.bottomLeft.y ?? 0;
    const width = Math.max(...flat.map(({ corners }) => corners.topRight.x));
    const [left, top] = [(size.width - width) / 2, (size.height - height) / 2];
    const own = lay(label, left, top);
    const others: FoundCode[] = [];
    if (random() < 0.5) {
      const margin = gap * between(1.2, 3);
      const below = lay(print(pick(numbers)).label, left, top + height + margin);
      const above = lay(print(pick(numbers)).label, left, 0);
      const rise = top - margin - (above.at(-1)?.corners.bottomLeft.y ?? 0);
      others.push(...below, ...above.map((code) => moved(code, 0, rise)));
      if (random() < 0.5) others.push(...lay(print(pick(numbers)).label, left + width + margin, top));
    }

    const one: Shown = { unit, wholePictures: 0 };
    shown.push(one);
    const end = now + between(900, 3500);
    const inGlare = random() < 0.25 ? pick(own) : undefined;
    const glareEnd = now + between(500, 4000);
    for (; now < end; now += pause * between(0.8, 1.3)) {
      const seen = [...own, ...others].filter(
        (code) => random() >= hiddenShare && !(code === inGlare && now < glareEnd),
      );
      if (own.every((code) => seen.includes(code))) {
        one.wholePictures++;
        one.wholeAt ??= now;
      }
      const shaken = seen.map((code) => moved(code, 30 * Math.sin(now / 400), 25 * Math.cos(now / 300)));
      frames.push({ now, codes: shaken.filter(isInPicture) });
    }
    for (const until = now + pick([0, 200, 600, 1700]); now < until; now += pause) {
      frames.push({ now, codes: [] });
    }
  }
  return { frames, shown, printed };
}

function moved(code: FoundCode, x: number, y: number): FoundCode {
  const move = (point: { x: number; y: number }) => ({ x: point.x + x, y: point.y + y });
  const { topLeft, topRight, bottomRight, bottomLeft } = code.corners;
  const corners = {
    topLeft: move(topLeft),
    topRight: move(topRight),
    bottomRight: move(bottomRight),
    bottomLeft: move(bottomLeft),
  };
  return { ...code, corners };
}

const isInPicture = ({ corners: { topLeft, bottomRight } }: FoundCode) =>
  topLeft.x > 0 && topLeft.y > 0 && bottomRight.x < size.width && bottomRight.y < size.height;

test('labels at random give no other units than they are', async () => {
  const films = Number(process.env.FILMS ?? 60);
  const totals = {
    shown: 0,
    entered: 0,
    wrongLot: 0,
    neighbour: 0,
    doubled: 0,
    missing: 0,
    unnamed: 0,
    late: 0,
  };
  const faults: string[] = [];
  const note = (kind: keyof typeof totals, seed: number, unit: string) => {
    totals[kind]++;
    faults.push(`${kind}: ${unit}, film ${seed}`);
  };
  for (let seed = 1; seed <= films; seed++) {
    const { frames, shown, printed } = makeFilm(seed);
    const { entries, missed, reasons } = await play(frames);
    const units = entries.map(({ unit }) => named(unit));
    totals.shown += shown.length;
    totals.entered += units.length;
    for (const [index, unit] of units.entries()) {
      if (!printed.has(unit)) note('wrongLot', seed, unit);
      else if (!shown.some((one) => one.unit === unit)) note('neighbour', seed, unit);
      if (units.indexOf(unit) !== index) note('doubled', seed, unit);
    }
    for (const { unit, wholeAt, wholePictures } of shown) {
      const entry = entries[units.indexOf(unit)];
      if (entry && wholeAt !== undefined && entry.now - wholeAt > 1000) note('late', seed, unit);
      if (entry || wholePictures < 5) continue;
      const isNamed = [...missed, ...reasons].some((words) =>
        named(words).startsWith(unit.split('/')[0] ?? ''),
      );
      note(isNamed ? 'missing' : 'unnamed', seed, unit);
    }
  }
  if (process.env.FILMS) console.log(totals, faults.join('\n'));
  // Whoever holds a label badly waits. Nothing else may come of it.
  else expect(faults.filter((fault) => /^(wrongLot|doubled)/.test(fault))).toEqual([]);
});
