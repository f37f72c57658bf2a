/**
 * Finds the corners of a barcode by the ends of its bars. ZBar and ZXing do not report how high the bars are, and
 * report equal barcodes that lie close together as one.
 */
import { type Brightness, type Corners, type Line, lengthOf, type Point } from './places.ts';

const add = (point: Point, direction: Point, length: number): Point => ({
  x: point.x + direction.x * length,
  y: point.y + direction.y * length,
});

/** Two lines cross the same bars if `compare` returns more than this value. */
const likeness = 0.6;
/** How many unreadable lines are skipped, for example because of a scratch. */
const gap = 3;

/** Returns how similar two rows of brightness values are, from -1 to 1, regardless of the light. */
function compare(one: Float32Array, other: Float32Array): number {
  let [sum, sumOther, squares, squaresOther, products] = [0, 0, 0, 0, 0];
  for (let index = 0; index < one.length; index++) {
    const [a, b] = [one[index] as number, other[index] as number];
    sum += a;
    sumOther += b;
    squares += a * a;
    squaresOther += b * b;
    products += a * b;
  }
  const { length } = one;
  const spread = (squares - (sum * sum) / length) * (squaresOther - (sumOther * sumOther) / length);
  return spread > 0 ? (products - (sum * sumOther) / length) / Math.sqrt(spread) : 0;
}

/** Returns the corners of a barcode. `line` is a line across its bars. */
export function followBars({ width, height, values }: Brightness, line: Line): Corners {
  const { from, to } = line;
  const length = lengthOf(line);
  const along = { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
  const down = { x: -along.y, y: along.x };

  const brightness = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height ? (values[y * width + x] as number) : 0;

  /**
   * Returns the brightness along a line, slightly blurred. Bars of one pixel would otherwise be missing in some lines.
   */
  function sample(start: Point): Float32Array {
    const samples = new Float32Array(Math.floor(length));
    let [last, before] = [0, 0];
    for (let index = 0; index < samples.length; index++) {
      const next = brightness(Math.round(start.x + along.x * index), Math.round(start.y + along.y * index));
      samples[index] = before + last + next;
      [before, last] = [last, next];
    }
    return samples;
  }

  // Add up several lines, because the given line can lie at the very end of the bars.
  const bars = new Float32Array(Math.floor(length));
  for (const rows of [-4, -2, 0, 2, 4]) {
    sample(add(from, down, rows)).forEach((value, index) => {
      bars[index] = (bars[index] as number) + value;
    });
  }

  /** Moves the line up (-1) or down (1) while it crosses the same bars. Returns the start of the last such line. */
  function follow(step: 1 | -1): Point {
    let last = from;
    let shift = 0;
    for (let rows = 1, missed = 0; missed <= gap && rows < length; rows++) {
      const places = [0, -1, 1].map((change) => {
        const start = add(add(from, down, rows * step), along, shift + change);
        return { start, shift: shift + change, likeness: compare(bars, sample(start)) };
      });
      const best = places.reduce((one, other) => (other.likeness > one.likeness ? other : one));
      if (best.likeness > likeness) {
        missed = 0;
        ({ start: last, shift } = best);
      } else missed++;
    }
    return last;
  }

  const [topLeft, bottomLeft] = [follow(-1), follow(1)];
  return {
    topLeft,
    topRight: add(topLeft, along, length),
    bottomRight: add(bottomLeft, along, length),
    bottomLeft,
  };
}
