/*
 * Checks that toKeptSize scales and moves the strokes of a signature so that they fit the stored
 * size, whatever the shape of the surface on which they were drawn.
 */
import type { PointGroup } from 'signature_pad';
import { expect, test } from 'vitest';
import { signatureSize, toKeptSize } from '../../src/platform/signaturePad.ts';

const stroke = (...points: readonly (readonly [x: number, y: number])[]) =>
  [{ minWidth: 1, maxWidth: 4, points: points.map(([x, y]) => ({ x, y, pressure: 0 })) }] as PointGroup[];

// The last number is the least width that the result must have. The first signature covers only
// 290 - 60 = 230 of 350 points, and must still become at least 160 wide, so the empty space around
// it may not shrink it.
test.each([
  ['a small part of a high surface', { width: 350, height: 500 }, stroke([60, 380], [290, 430]), 160],
  ['half of a wide surface', { width: 800, height: 200 }, stroke([300, 60], [600, 160]), 150],
  ['all of a high surface', { width: 350, height: 500 }, stroke([0, 0], [350, 500]), 64],
  ['all of a wide surface', { width: 800, height: 200 }, stroke([0, 0], [800, 200]), 242],
])('fits a signature into the stored size if it covers %s', (_, surface, strokes, width) => {
  // Each sample has one stroke of two points, its upper left and lower right corners, so these two
  // give the bounds of the result.
  const [first, last] = toKeptSize(strokes, surface).flatMap(({ points }) => points);
  if (!first || !last) throw new Error('The stroke has gone.');
  expect(last.x - first.x).toBeGreaterThanOrEqual(width);
  expect(Math.min(first.x, first.y)).toBeGreaterThanOrEqual(0);
  expect(last.x).toBeLessThanOrEqual(signatureSize.width);
  expect(last.y).toBeLessThanOrEqual(signatureSize.height);
});
