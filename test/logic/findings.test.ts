import { expect, test } from 'vitest';
import { Findings } from '../../src/external/reader/findings.ts';

const width = 400;
const height = 300;
const bars = [0, 2, 3, 7, 8, 12, 13, 14, 19, 22, 23, 27, 30, 31, 35, 38];

/** Draws equal barcodes of 160 by 40 pixels at these places. */
function draw(places: readonly (readonly [left: number, top: number])[]) {
  const values = new Uint8Array(width * height).fill(230);
  for (const [left, top] of places) {
    for (const bar of bars) {
      for (let y = top; y < top + 40; y++)
        values.fill(20, y * width + left + bar * 4, y * width + left + bar * 4 + 4);
    }
  }
  return { width, height, values };
}

const line = (left: number, y: number, length = 156) => ({
  from: { x: left, y },
  to: { x: left + length, y },
});

test('returns equal barcodes separately, even if a reader reports them as one barcode', () => {
  const findings = new Findings();
  // Reader "a" finds the first and the third barcode, and a false line in the gap between the columns.
  findings.addReading('a', { text: 'L1', lines: [line(10, 20), line(10, 170), line(166, 25, 44)] });
  findings.addReading('b', { text: 'L1', lines: [line(10, 21), line(10, 95), line(10, 105), line(210, 30)] });
  const codes = findings.codes(
    draw([
      [10, 10],
      [10, 80],
      [10, 150],
      [210, 10],
    ]),
  );
  expect(codes.map(({ corners }) => [corners.topLeft.x, corners.topLeft.y])).toEqual([
    [10, 10],
    [10, 150],
    [10, 80],
    [210, 10],
  ]);
});

test('returns a barcode as GS1 if one of the readers reports the barcode as GS1', () => {
  const findings = new Findings();
  findings.addReading('a', { text: '10L1', lines: [line(10, 20)], isGS1: true });
  findings.addReading('b', { text: '10L1', lines: [line(10, 20)] });
  expect(findings.codes(draw([[10, 10]]))).toMatchObject([{ text: '10L1', isGS1: true }]);
});

test.each([
  ['ignores a barcode that only one reader has read, at only one size', 'L1', ['a', 'a'], 0],
  ['returns a barcode that two readers have read', 'L1', ['a', 'b'], 1],
  [
    'ignores a barcode with a wrong check digit in the GTIN, even if two readers have read it',
    '010001234560001310L1',
    ['a', 'b'],
    0,
  ],
])('%s', (_, text, sources, count) => {
  const findings = new Findings();
  for (const source of sources) findings.addReading(source, { text, lines: [line(10, 20)] });
  expect(findings.codes(draw([[10, 10]]))).toHaveLength(count);
});
