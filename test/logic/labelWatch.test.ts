import { beforeAll, expect, test } from 'vitest';
import { groupCatalogLotcode } from '../../src/bl/scans/stickers.ts';
import type { FoundCode } from '../../src/external/reader/findings.ts';
import { foundAt, item, type Label, lot, plain, showings, whole } from '../labels.ts';
import { type Frame, fillCatalog, play, settings } from './labelFilm.ts';

beforeAll(fillCatalog);

/** One below the other, in columns: the first of them in the middle of the picture. */
const places = [
  [560, 300],
  [500, 20],
  [20, 280],
  [900, 280],
  [500, 540],
  [20, 540],
] as const;

function lay(labels: readonly Label[]): FoundCode[] {
  return labels.flatMap((label, index) => {
    const [left, top] = places[index] ?? [0, 0];
    return label.map((code, row) => foundAt(code, left, top + row * 66));
  });
}

type Sight = readonly [milliseconds: number, codes: readonly FoundCode[]];

/** Ten pictures a second. */
const film = (...sights: readonly Sight[]): Frame[] =>
  sights
    .flatMap(([time, codes]) => Array.from({ length: time / 100 }, () => codes))
    .map((codes, index) => ({ now: index * 100, codes }));

test.each(showings)(
  'before the camera: $name',
  async ({ sights, units, missed = '', isSerialLot = false }) => {
    const pictures = film(...sights.map((labels) => [2500, lay(labels)] as const));
    const shown = await play(pictures, { ...settings, useSerialNumberAsLotCode: isSerialLot });
    expect(shown.entries.map(({ unit }) => unit)).toEqual(units);
    expect(shown.reasons.join()).toContain(missed);
    expect(shown.missed.map((words) => words.split(' ')[0]).join()).toBe(missed);
  },
);

test.each(showings)('on a sheet: $name', async ({ sights, units, onSheet = units, isSerialLot = false }) => {
  const own = { ...settings, useSerialNumberAsLotCode: isSerialLot };
  const { entries, leftOut } = await groupCatalogLotcode(lay(sights.flat()), 60, own);
  const found = [...entries.map(({ catalog, lotCode }) => `${catalog}/${lotCode}`), ...leftOut];
  expect(found.toSorted()).toEqual(onSheet.toSorted());
});

const label = lay([[item('VPK-F03'), lot('LA')]]);
const [itemAlone = [], lotAlone = []] = label.map((code) => [code]);
const code = lay([[whole('VPK-F03', 'LA')]]);
const other = lay([[], [item('VPK-F06'), lot('LB')]]);
const otherLot = other.slice(1);

test.each<[string, sights: readonly Sight[], units: readonly string[], missed?: string]>([
  ['once, as long as it is in sight', [[5000, code]], ['VPK-F03/LA']],
  [
    'once, hidden for a moment',
    [
      [500, code],
      [1200, []],
      [500, code],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'again after it was out of sight',
    [
      [500, code],
      [1900, []],
      [500, code],
    ],
    ['VPK-F03/LA', 'VPK-F03/LA'],
  ],
  [
    'not by a single picture',
    [
      [100, code],
      [2000, []],
    ],
    [],
  ],
  [
    'once, though half of it is hidden for long',
    [
      [500, label],
      [3000, itemAlone],
      [500, label],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'with a lot that comes into sight alone',
    [
      [500, itemAlone],
      [800, lotAlone],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'with no lot that was beside it',
    [
      [500, [...itemAlone, ...otherLot]],
      [2500, otherLot],
    ],
    [],
    'VPK-F03',
  ],
  [
    'with no lot in another kind of barcode',
    [
      [500, itemAlone],
      [2500, lay([[plain('LA')]])],
    ],
    [],
    'VPK-F03',
  ],
  [
    'as soon as its lot can be read',
    [
      [3000, [...itemAlone, ...otherLot]],
      [500, label],
    ],
    ['VPK-F03/LA'],
  ],
])('a label counts %s', async (_, sights, units, missed = '') => {
  const shown = await play(film(...sights));
  expect(shown.entries.map(({ unit }) => unit)).toEqual(units);
  expect(shown.missed.map((words) => words.split(' ')[0]).join()).toBe(missed);
});

test('none of several labels is taken that lie away from the middle, and the user is told', async () => {
  const { entries, reasons } = await play(
    film([2500, lay([[], [whole('VPK-F01', 'LA')], [whole('VPK-F03', 'LB')]])]),
  );
  expect([entries, reasons.join()]).toEqual([[], expect.stringContaining('Several labels')]);
});
