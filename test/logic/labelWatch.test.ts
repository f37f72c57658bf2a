import { beforeAll, expect, test } from 'vitest';
import { groupCatalogLotcode } from '../../src/bl/scans/stickers.ts';
import type { FoundCode } from '../../src/external/reader/findings.ts';
import { foundAt, gtinOf, item, type Label, lot, plain, showings, whole } from '../labels.ts';
import { type Frame, fillCatalog, play, settings, size } from './labelFilm.ts';

beforeAll(fillCatalog);

/** Places for up to six labels. The first is in the middle of the picture. */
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

/** Creates a film with ten pictures a second. */
const film = (...sights: readonly Sight[]): Frame[] =>
  sights
    .flatMap(([time, codes]) => Array.from({ length: time / 100 }, () => codes))
    .map((codes, index) => ({ now: index * 100, codes }));

const namedShowings = showings.map((showing) => [showing.name, showing] as const);

test.each(namedShowings)(
  'adds the right units from the live camera: %s',
  async (_, { sights, units, missed = '', isSerialLot = false }) => {
    const pictures = film(...sights.map((labels) => [2500, lay(labels)] as const));
    const shown = await play(pictures, { ...settings, useSerialNumberAsLotCode: isSerialLot });
    expect(shown.entries.map(({ unit }) => unit)).toEqual(units);
    expect(shown.reasons.join()).toContain(missed);
    expect(shown.missed.map((words) => words.split(' ')[0]).join()).toBe(missed);
  },
);

test.each(namedShowings)(
  'finds the right units on a sheet of stickers: %s',
  async (_, { sights, units, onSheet = units, isSerialLot = false }) => {
    const own = { ...settings, useSerialNumberAsLotCode: isSerialLot };
    const { entries, leftOut } = await groupCatalogLotcode(lay(sights.flat()), 60, own);
    const found = [...entries.map(({ catalog, lotCode }) => `${catalog}/${lotCode}`), ...leftOut];
    expect(found.toSorted()).toEqual(onSheet.toSorted());
  },
);

const label = lay([[item('VPK-F03'), lot('LA')]]);
const [itemAlone = [], lotAlone = []] = label.map((code) => [code]);
const code = lay([[whole('VPK-F03', 'LA')]]);
const other = lay([[], [item('VPK-F06'), lot('LB')]]);
const otherLot = other.slice(1);
const next = lay([[item('VPK-F06'), lot('LB')]]);
const otherLotAlone = next.slice(1);
const third = lay([[], [], [whole('VPK-F01', 'LC')]]);
const misread = lay([[['gs1datamatrix', `(01)${gtinOf('VPK-F03')}(17)302300(10)L`]]]);

/** An item and its lot side by side, seen by a phone that leans by 7 degrees. */
const askew = [foundAt(item('VPK-F03'), 330, 340), foundAt(lot('LA'), 665, 302)];

test.each<[string, sights: readonly Sight[], units: readonly string[], missed?: string]>([
  ['adds a label only once while it stays in sight', [[5000, code]], ['VPK-F03/LA']],
  [
    'adds a label only once if it is hidden for a moment',
    [
      [500, code],
      [1200, []],
      [500, code],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'adds a label again after it was out of sight',
    [
      [500, code],
      [1900, []],
      [500, code],
    ],
    ['VPK-F03/LA', 'VPK-F03/LA'],
  ],
  [
    'does not add a label that only one picture shows',
    [
      [100, code],
      [2000, []],
    ],
    [],
  ],
  [
    'adds a label only once if half of it is hidden for a long time',
    [
      [500, label],
      [3000, itemAlone],
      [500, label],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'adds an item with the lot that the camera shows directly after the item',
    [
      [500, itemAlone],
      [800, lotAlone],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'does not add an item with the lot of another label that was beside the item',
    [
      [500, [...itemAlone, ...otherLot]],
      [2500, otherLotAlone],
    ],
    [],
    'VPK-F03',
  ],
  [
    'does not add an item with the lot of the next label, whose number is hidden by a reflection',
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
    'does not add an item from a GS1 barcode with a lot from a plain barcode',
    [
      [500, itemAlone],
      [2500, lay([[plain('LA')]])],
    ],
    [],
    'VPK-F03',
  ],
  [
    'does not use a plain text as a catalog number beside a number that is in the catalog',
    [[2500, lay([[plain('VPK-F03'), plain('2099-05-26'), plain('LR'), plain('PO3867383')]])]],
    [],
  ],
  ['adds an item with the lot beside it even if the phone leans', [[500, askew]], ['VPK-F03/LA']],
  [
    'does not add an item with a lot that is equally near to another item',
    [[2500, lay([[item('VPK-F07'), lot('LB'), item('VPK-F03')]])]],
    [],
  ],
  [
    'adds two boxes of the same item even if only one barcode fits into the picture',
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
    'does not add a label again at the edge of the picture, because a reflection can hide another label',
    [
      [500, code],
      [1900, []],
      [2500, lay([[], [], [whole('VPK-F03', 'LA')]])],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'does not add a label on the table that appears when the user takes a box away',
    [
      [2000, code],
      [1500, [foundAt(whole('VPK-F01', 'LC'), 605, 95)]],
      [500, next],
    ],
    ['VPK-F03/LA', 'VPK-F06/LB'],
  ],
  [
    'adds a label with a misread date only when the date is read correctly',
    [
      [500, misread],
      [500, code],
    ],
    ['VPK-F03/LA'],
  ],
  [
    'adds a label as soon as its lot can be read',
    [
      [3000, [...itemAlone, ...otherLot]],
      [500, label],
    ],
    ['VPK-F03/LA'],
  ],
])('%s', async (_, sights, units, missed = '') => {
  const shown = await play(film(...sights));
  expect(shown.entries.map(({ unit }) => unit)).toEqual(units);
  expect(shown.missed.map((words) => words.split(' ')[0]).join()).toBe(missed);
});

test.each<[string, sights: readonly Sight[]]>([
  [
    'appears after a pause',
    [
      [1500, itemAlone],
      [1500, []],
      [2500, otherLotAlone],
    ],
  ],
  [
    'is far from the catalog number',
    [
      [1500, [...itemAlone, ...otherLot]],
      [2500, otherLotAlone],
    ],
  ],
  [
    'is far from the catalog number and beside the label of another box',
    [
      [1500, [...itemAlone, ...otherLot, ...third]],
      [2500, [...otherLotAlone, ...third]],
    ],
  ],
])('asks the user whether an item and a lot are on the same box if the lot %s', async (_, sights) => {
  for (const isOnOneBox of [true, false]) {
    const { entries, asked, missed } = await play(film(...sights), settings, size, isOnOneBox);
    expect(asked).toEqual(['VPK-F03/LB']);
    expect([entries.length, missed.length]).toEqual(isOnOneBox ? [1, 0] : [0, 1]);
  }
});

test.each<[string, sight: readonly FoundCode[], words: string]>([
  [
    'several labels are in sight, but none is in the middle',
    lay([[], [whole('VPK-F01', 'LA')], [whole('VPK-F03', 'LB')]]),
    'Several labels',
  ],
  ['the label is at the edge', lay([[], [], [whole('VPK-F03', 'LB')]]), 'into the ring'],
  ['the date on the label is impossible', misread, 'cannot be read'],
  ['the lot is not in sight', itemAlone, 'VPK-F03 is not added yet: scan its lot code.'],
  ['the lot is far from the catalog number', [...itemAlone, ...otherLot], 'VPK-F03: Now hold the ring over'],
])('tells the user why no label is added: %s', async (_, sight, words) => {
  // Readers do not find a barcode in every picture.
  const flickering = Array.from({ length: 9 }, (): Sight[] => [
    [200, sight],
    [100, []],
  ]);
  const { entries, reasons } = await play(film(...flickering.flat()));
  expect([entries, reasons.join()]).toEqual([[], expect.stringContaining(words)]);
});

test('adds an equal label after the same time on a phone that delivers only two pictures a second', async () => {
  const sights = [code, code, [], [], [], code, code];
  const { entries } = await play(sights.map((codes, index) => ({ now: index * 500, codes })));
  expect(entries).toHaveLength(2);
});

test('tells the user to take the added label away until an equal label can be added', async () => {
  const { entries, words } = await play(film([500, code], [500, []], [1500, code], [2000, []], [500, code]));
  expect(entries).toHaveLength(2);
  const toldAt = words.filter(({ text }) => text.includes('To add another VPK-F03')).map(({ now }) => now);
  expect([toldAt[0], toldAt.findLast((now) => now < 4500)]).toEqual([100, 3800]);
});
