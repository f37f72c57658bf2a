/**
 * Finds out how far the bars of a line code reach. The readers only say where they have read one, and take equal codes
 * that lie near each other for one: to the eye, bars end where they end.
 */
import { type Brightness, type Corners, type Line, lengthOf, type Point } from './places.ts';

const add = (point: Point, direction: Point, length: number): Point => ({
  x: point.x + direction.x * length,
  y: point.y + direction.y * length,
});

/** Less than this much alike, two lines do not go through the same bars. */
const likeness = 0.6;
/** So many lines may be spoilt by a scratch or a reflection. */
const gap = 3;

/** From -1 to 1, whatever the light. */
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

/** Follows the bars from a line that goes through them, to both ends. */
export function followBars({ width, height, values }: Brightness, line: Line): Corners {
  const { from, to } = line;
  const length = lengthOf(line);
  const along = { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
  const down = { x: -along.y, y: along.x };

  const brightness = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height ? (values[y * width + x] as number) : 0;

  /** Somewhat blurred, so that bars as thin as a pixel do not come and go from line to line. */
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

  // Some lines together, since the one that was read may lie on the very edge.
  const bars = new Float32Array(Math.floor(length));
  for (const rows of [-4, -2, 0, 2, 4]) {
    sample(add(from, down, rows)).forEach((value, index) => {
      bars[index] = (bars[index] as number) + value;
    });
  }

  /** The last place at which a line begins that goes through the same bars. */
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
