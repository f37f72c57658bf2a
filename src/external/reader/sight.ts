/**
 * Remembers barcodes that are hidden for a moment, for example by a reflection. Otherwise, the lot of a hidden item
 * could be added to the item beside it. Hidden barcodes are moved together with the visible barcodes, and are forgotten
 * when the camera shows something else.
 */
import type { FoundCode } from './findings.ts';
import { type Corners, gapBetween, type Point } from './places.ts';

/** In milliseconds. */
const longestHidden = 1000;

const shift = (corners: Corners, { x, y }: Point): Corners => {
  const move = (point: Point) => ({ x: point.x + x, y: point.y + y });
  const { topLeft, topRight, bottomRight, bottomLeft } = corners;
  return {
    topLeft: move(topLeft),
    topRight: move(topRight),
    bottomRight: move(bottomRight),
    bottomLeft: move(bottomLeft),
  };
};

const difference = (to: Point, from: Point): Point => ({ x: to.x - from.x, y: to.y - from.y });
const shortestFirst = (one: Point, other: Point) => Math.hypot(one.x, one.y) - Math.hypot(other.x, other.y);

/** Returns a function that adds recently read barcodes to `codes` if the new picture does not show them. */
export function createSight(): (codes: readonly FoundCode[], now: number) => readonly FoundCode[] {
  let known: readonly { readonly code: FoundCode; readonly seen: number }[] = [];
  return (codes, now) => {
    const moves = codes
      .flatMap(({ text, corners }) => {
        const before = known.filter(({ code }) => code.text === text);
        const ways = before.map(({ code }) => difference(corners.topLeft, code.corners.topLeft));
        return ways.sort(shortestFirst)[0] ?? [];
      })
      .sort(shortestFirst);
    const move = moves[Math.floor(moves.length / 2)];
    const hidden = known
      .filter(({ seen }) => move && now - seen < longestHidden)
      .map(({ code, seen }) => ({ code: { ...code, corners: shift(code.corners, move as Point) }, seen }))
      // Forget a hidden barcode if a visible barcode is in the same place.
      .filter(({ code }) => codes.every(({ corners }) => gapBetween(corners, code.corners) > 0));
    known = [...codes.map((code) => ({ code, seen: now })), ...hidden];
    return known.map(({ code }) => code);
  };
}
