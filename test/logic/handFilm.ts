/**
 * Creates films of what a phone's camera sees while a user shows one box after the other. The phone leans and shakes,
 * reflections hide barcodes, and other boxes can be in sight.
 */
import type { FoundCode } from '../../src/external/reader/findings.ts';
import type { Corners, Point } from '../../src/external/reader/places.ts';
import { type Barcode, foundAt, inOneLine, item, lot, plain, whole } from '../labels.ts';
import type { Frame } from './labelFilm.ts';
import { randomNumbers } from './randomNumbers.ts';

/** The size of a picture in pixels. Users hold the phone upright. */
export const size = { width: 720, height: 1280 };

const numbers = ['F01', 'F02', 'F03', 'F04', 'F05', 'F06', 'T01', 'T02', 'T03'].map((end) => `VPK-${end}`);

/** The barcodes on a label, row by row. */
type Print = readonly (readonly Barcode[])[];

const prints: readonly ((number: string, lotCode: string) => Print)[] = [
  (number, lotCode) => [[whole(number, lotCode)]],
  (number, lotCode) => [[whole(number, lotCode)], [plain(number)]],
  (number, lotCode) => [[whole(number, lotCode)], [plain(number)], [plain(lotCode)]],
  (number, lotCode) => [[whole(number, lotCode)], [['qrcode', 'https://example.com/ifu']]],
  (number, lotCode) => [[inOneLine(number, lotCode)]],
  (number, lotCode) => [[item(number)], [lot(lotCode)]],
  (number, lotCode) => [[item(number), lot(lotCode)]],
  (number, lotCode) => [[lot(lotCode)], [item(number)]],
  (number, lotCode) => [[plain(number)], [item(number)], [lot(lotCode)]],
  (number, lotCode) => [[plain('40718823')], [item(number)], [lot(lotCode)]],
  (number, lotCode) => [[item(number)], [lot(lotCode)], [whole(number, lotCode, '(21)S1')]],
  (number, lotCode) => [[item(number), whole(number, lotCode)], [lot(lotCode)]],
  (number, lotCode) => [[['gs1-128', `(240)${number}`]], [lot(lotCode)]],
  (number, lotCode) => [[['gs1-128', `(240)${number}`], lot(lotCode)]],
  (number, lotCode) => [[plain(`+H123${number.replace('-', '')}1C`)], [plain(`+$${lotCode}LC`)]],
  (number, lotCode) => [[plain(`+H123${number.replace('-', '')}1C`), plain(`+$${lotCode}LC`)]],
  (number, lotCode) => [[plain(number)], [plain(lotCode)]],
  (number, lotCode) => [[plain(number), plain(lotCode)]],
  (number, lotCode) => [[plain(number)], [plain(lotCode)], [plain('2099-05-26')]],
];

/** A box that the user has shown to the camera. Times are in milliseconds. */
export interface Shown {
  readonly unit: string;
  readonly start: number;
  readonly end: number;
  /** The time when every barcode had been readable at least once, or else infinity. */
  readonly wholeAt: number;
}

/** HIBC barcodes contain no hyphen: "VPK-F03" becomes "VPKF03". */
export const unitName = (unit: string): string => unit.replace('-', '');

const mapCorners = (
  { topLeft, topRight, bottomRight, bottomLeft }: Corners,
  map: (point: Point) => Point,
) => ({
  topLeft: map(topLeft),
  topRight: map(topRight),
  bottomRight: map(bottomRight),
  bottomLeft: map(bottomLeft),
});

const moved = (code: FoundCode, x: number, y: number): FoundCode => ({
  ...code,
  corners: mapCorners(code.corners, (point) => ({ x: point.x + x, y: point.y + y })),
});

/**
 * Returns the turned barcode. A reader scans the picture in horizontal rows, and reads a line barcode only in rows that
 * cross all of its bars. So the corners enclose only these rows. Without such rows, the list is empty.
 */
function turned(code: FoundCode, degrees: number): FoundCode[] {
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
  const corners = mapCorners(code.corners, ({ x, y }) => ({ x: x * cos - y * sin, y: x * sin + y * cos }));
  if (code.kind !== 'line') return [{ ...code, corners }];
  const { topLeft, topRight, bottomRight, bottomLeft } = corners;
  const top = Math.max(topLeft.y, topRight.y);
  const bottom = Math.min(bottomLeft.y, bottomRight.y);
  const at = (upper: Point, lower: Point, y: number): Point => ({
    x: upper.x + ((y - upper.y) / (lower.y - upper.y)) * (lower.x - upper.x),
    y,
  });
  const rows = {
    topLeft: at(topLeft, bottomLeft, top),
    topRight: at(topRight, bottomRight, top),
    bottomRight: at(topRight, bottomRight, bottom),
    bottomLeft: at(topLeft, bottomLeft, bottom),
  };
  return bottom - top < 3 ? [] : [{ ...code, corners: rows }];
}

const isInPicture = ({ corners }: FoundCode) =>
  Object.values(corners).every(({ x, y }) => Math.abs(x) < size.width / 2 && Math.abs(y) < size.height / 2);

/** Returns the barcode with an impossible expiry date, as if it was blurred. */
const misread = (code: FoundCode): FoundCode => ({
  ...code,
  text: code.text.replace(/17300100(10L\d\d)\d/, '17302300$1'),
});

/** The label of a box. Positions are measured from the middle of its barcodes. */
interface Box {
  readonly codes: readonly FoundCode[];
  /** The position and size of the whole label, not only of its barcodes. */
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

interface Layout {
  /** 0 if the barcodes are at the left edge, 1 if at the right edge. */
  readonly across: number;
  /** 0 if the barcodes are at the upper edge, 1 if at the lower edge. */
  readonly down: number;
  readonly margin: number;
  /** The width of the label, divided by the height of a line barcode. */
  readonly width: number;
  /** The height of the label, divided by its width. */
  readonly height: number;
}

function lay(print: Print, bars: number, gap: number, layout: Layout): Box {
  const codes: FoundCode[] = [];
  let top = 0;
  for (const row of print) {
    let left = 0;
    for (const code of row) {
      codes.push(foundAt(code, left, top, bars));
      left = (codes.at(-1)?.corners.topRight.x ?? 0) + bars * 0.6;
    }
    top = Math.max(...codes.map(({ corners }) => corners.bottomLeft.y)) + gap;
  }
  const [codesWidth, codesHeight] = [Math.max(...codes.map(({ corners }) => corners.topRight.x)), top - gap];
  const width = Math.max(codesWidth + 2 * layout.margin, Math.min(bars * layout.width, size.width * 0.95));
  const height = Math.max(codesHeight + 2 * layout.margin, width * layout.height);
  const [freeWidth, freeHeight] = [
    width - codesWidth - 2 * layout.margin,
    height - codesHeight - 2 * layout.margin,
  ];
  return {
    codes: codes.map((code) => moved(code, -codesWidth / 2, -codesHeight / 2)),
    left: -codesWidth / 2 - layout.margin - layout.across * freeWidth,
    top: -codesHeight / 2 - layout.margin - layout.down * freeHeight,
    width,
    height,
  };
}

/** Returns the barcodes, with the upper left corner of the label at the given point. */
const putAt = ({ codes, left, top }: Box, x: number, y: number) =>
  codes.map((code) => moved(code, x - left, y - top));

export interface Hand {
  /** What the user keeps in the middle of the picture. */
  readonly aim: 'label' | 'barcode';
  /** The range of the usual time between two pictures, in milliseconds. */
  readonly pauses: readonly [number, number];
}

/** Creates a film of six boxes. Positions are measured from the middle of the picture. */
export function makeFilm(seed: number, { aim, pauses }: Hand) {
  const random = randomNumbers(seed);
  const between = (from: number, to: number) => from + random() * (to - from);
  const pick = <Value>(list: readonly Value[]): Value => list[Math.floor(random() * list.length)] as Value;
  const frames: Frame[] = [];
  const shown: Shown[] = [];
  const printed = new Set<string>();
  const pause = between(...pauses);
  const hiddenShare = pick([0, 0.1, 0.3]);
  const onlyPrint = random() < 0.5 ? pick(prints) : undefined;
  // The angle of the phone in degrees. Most users hold a phone nearly straight.
  const lean = 8 * between(-1, 1) ** 3;
  /**
   * The side of the picture on which the last or the next box lies, such as [1, 0] for the right side. Undefined if
   * these boxes are out of sight.
   */
  const aside = pick([undefined, undefined, [-1, -1], [1, 0], [0, 1]] as const);
  /** Most makers print the barcodes into a corner of the label. */
  const layout: Layout = {
    across: pick([0, 0.5, 1, 1]),
    down: pick([0, 0.5, 1, 1]),
    margin: between(8, 20),
    width: between(6, 12),
    height: between(0.4, 1),
  };
  /** True if the camera is so close that only one barcode fits into the picture. */
  const isClose = random() < 0.1;
  let now = 0;

  function print(number: string) {
    const lotCode = `L${100 + printed.size}`;
    const unit = unitName(`${number}/${lotCode}`);
    printed.add(unit);
    return { unit, print: (onlyPrint ?? pick(prints))(number, lotCode) };
  }

  /** Returns the barcodes of other boxes in sight. */
  function layOthers(
    left: number,
    top: number,
    { width, height }: Box,
    bars: number,
    gap: number,
  ): FoundCode[] {
    const margin = gap * between(0.5, 3);
    const another = () => lay(print(pick(numbers)).print, bars, gap, layout);
    if (before && aside) {
      const last = random() < 0.3 ? another() : lay(before.print, bars, gap, layout);
      const x = (aside[0] * (size.width - last.width - 80) - last.width) / 2;
      const y = (aside[1] * (size.height - last.height - 80) - last.height) / 2;
      const isFree =
        x > left + width + margin ||
        x + last.width < left - margin ||
        y > top + height + margin ||
        y + last.height < top - margin;
      return isFree ? putAt(last, x, y) : [];
    }
    if (random() < 0.5) return [];
    const above = another();
    return [
      ...putAt(above, left, top - margin - above.height),
      ...putAt(another(), left, top + height + margin),
      ...(random() < 0.5 ? putAt(another(), left + width + margin, top) : []),
    ];
  }

  let number = pick(numbers);
  let label = print(number);
  let before: typeof label | undefined;
  for (let count = 0; count < 6; count++) {
    const bars = between(35, 70);
    const gap = bars * between(0.25, 0.8);
    const box = lay(label.print, bars, gap, layout);
    const isByLabel = aim === 'label' && !isClose;
    const left = (isByLabel ? -box.width / 2 : box.left) + between(-30, 30);
    const top = (isByLabel ? -box.height / 2 : box.top) + between(-30, 30);
    const own = putAt(box, left, top);
    const others = layOthers(left, top, box, bars, gap);
    const start = now;
    const end = start + between(900, 3500);
    const inGlare = random() < 0.25 ? (random() < 0.5 ? own : [pick(own)]) : [];
    const glareEnd = start + between(500, 2500);
    const blurEnd = random() < 0.05 ? start + 500 : 0;
    const seenOwn = new Set<FoundCode>();
    let wholeAt = Number.POSITIVE_INFINITY;
    for (; now < end; now += pause * between(0.8, 1.3)) {
      const closeTo = own[Math.floor((now - start) / 900) % own.length];
      const degrees = lean + 0.7 * Math.sin(now / 250);
      const codes = [...own, ...others].flatMap((code) => {
        if (random() < hiddenShare || (now < glareEnd && inGlare.includes(code))) return [];
        if (isClose && code !== closeTo) return [];
        const read = turned(now < blurEnd && own.includes(code) ? misread(code) : code, degrees)
          .map((one) => moved(one, 30 * Math.sin(now / 400), 25 * Math.cos(now / 300)))
          .filter(isInPicture);
        if (own.includes(code) && read.length > 0 && now >= blurEnd) seenOwn.add(code);
        return read;
      });
      if (seenOwn.size === own.length) wholeAt = Math.min(wholeAt, now);
      frames.push({ now, codes: codes.map((code) => moved(code, size.width / 2, size.height / 2)) });
    }
    shown.push({ unit: label.unit, start, end, wholeAt });
    for (const until = now + pick([0, 200, 600, 1700]); now < until; now += pause) {
      frames.push({ now, codes: [] });
    }

    before = label;
    if (random() < 0.7) number = pick(numbers);
    // Sometimes show an equal box next, because users often have several.
    if (random() < 0.85) label = print(number);
  }
  return { frames, shown, printed };
}
