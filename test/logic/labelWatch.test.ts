import { beforeAll, expect, test } from 'vitest';
import { groupCatalogLotcode } from '../../src/bl/scans/stickers.ts';
import type { FoundCode } from '../../src/external/reader/findings.ts';
import { foundAt, gtinOf, item, type Label, lot, plain, showings, whole } from '../labels.ts';
import { type Frame, fillCatalog, play, settings, size } from './labelFilm.ts';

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
const next = lay([[item('VPK-F06'), lot('LB')]]);
const otherLotAlone = next.slice(1);
const third = lay([[], [], [whole('VPK-F01', 'LC')]]);
const misread = lay([[['gs1datamatrix', `(01)${gtinOf('VPK-F03')}(17)302300(10)L`]]]);

/** Side by side, before a phone that leans by 7 degrees. */
const askew = [foundAt(item('VPK-F03'), 330, 340), foundAt(lot('LA'), 665, 302)];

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
      [2500, otherLotAlone],
    ],
    [],
    'VPK-F03',
  ],
  [
    'with no lot of the next one, whose number is in glare',
    [
      [1500, itemAlone],
      [700, []],
      [1800, otherLotAlone],
      [500, next],
    ],
    ['VPK-F06/LB'],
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
    'with no text for its number beside one of the catalog',
    [[2500, lay([[plain('VPK-F03'), plain('2099-05-26'), plain('LR'), plain('PO3867383')]])]],
    [],
  ],
  ['with its lot beside it, though the phone leans', [[500, askew]], ['VPK-F03/LA']],
  [
    'with no lot that is as near to the next item',
    [[2500, lay([[item('VPK-F07'), lot('LB'), item('VPK-F03')]])]],
    [],
  ],
  [
    'and so does another box of the article, though only one barcode fits into the picture',
    [
      [500, itemAlone],
      [500, lotAlone],
      [800, []],
      [500, itemAlone],
      [500, otherLotAlone],
    ],
    ['VPK-F03/LA', 'VPK-F03/LB'],
  ],
  [
    'not again at the edge, where another one is in glare',
    [
      [500, code],
      [1900, []],
      [2500, lay([[], [], [whole('VPK-F03', 'LA')]])],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'and none that lies on the table, once the one before it is taken away',
    [
      [2000, code],
      [1500, [foundAt(whole('VPK-F01', 'LC'), 605, 95)]],
      [500, next],
    ],
    ['VPK-F03/LA', 'VPK-F06/LB'],
  ],
  [
    'once it is not misread any more: a date that there is not',
    [
      [500, misread],
      [500, code],
    ],
    ['VPK-F03/LA'],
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

test.each<[string, sights: readonly Sight[]]>([
  [
    'after a pause',
    [
      [1500, itemAlone],
      [1500, []],
      [2500, otherLotAlone],
    ],
  ],
  [
    'that stands far from its number',
    [
      [1500, [...itemAlone, ...otherLot]],
      [2500, otherLotAlone],
    ],
  ],
  [
    'far from its number, beside the label of another box',
    [
      [1500, [...itemAlone, ...otherLot, ...third]],
      [2500, [...otherLotAlone, ...third]],
    ],
  ],
])('the user says whether a lot is on the same box that comes %s', async (_, sights) => {
  for (const isOnOneBox of [true, false]) {
    const { entries, asked, missed } = await play(film(...sights), settings, size, isOnOneBox);
    expect(asked).toEqual(['VPK-F03/LB']);
    expect([entries.length, missed.length]).toEqual(isOnOneBox ? [1, 0] : [0, 1]);
  }
});

test.each<[string, sight: readonly FoundCode[], words: string]>([
  [
    'several away from the middle',
    lay([[], [whole('VPK-F01', 'LA')], [whole('VPK-F03', 'LB')]]),
    'Several labels',
  ],
  ['one at the edge', lay([[], [], [whole('VPK-F03', 'LB')]]), 'into the ring'],
  ['one whose date cannot be', misread, 'cannot be read'],
  [
    'one whose lot stands far from its number',
    [...itemAlone, ...otherLot],
    'VPK-F03: Now hold the ring over',
  ],
])('the user is told why no label is taken: %s', async (_, sight, words) => {
  // Not every picture can be read.
  const flickering = Array.from({ length: 9 }, (): Sight[] => [
    [200, sight],
    [100, []],
  ]);
  const { entries, reasons } = await play(film(...flickering.flat()));
  expect([entries, reasons.join()]).toEqual([[], expect.stringContaining(words)]);
});

test('on a phone that delivers two pictures a second an equal label counts as soon as on others', async () => {
  const sights = [code, code, [], [], [], code, code];
  const { entries } = await play(sights.map((codes, index) => ({ now: index * 500, codes })));
  expect(entries).toHaveLength(2);
});

test('until an equal label counts, the user is told to take away the one that was counted', async () => {
  const { entries, words } = await play(film([500, code], [500, []], [1500, code], [2000, []], [500, code]));
  expect(entries).toHaveLength(2);
  const toldAt = words.filter(({ text }) => text.includes('VPK-F03 is added')).map(({ now }) => now);
  expect([toldAt[0], toldAt.findLast((now) => now < 4500)]).toEqual([100, 3800]);
});
