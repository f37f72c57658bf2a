import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { groupCatalogLotcode } from '../../src/bl/scans/stickers.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import type { FoundCode } from '../../src/external/reader/findings.ts';
import type { Point } from '../../src/external/reader/places.ts';
import { emptyTables } from './caseSample.ts';

const settings = {
  gs1AI2s: '01,10,17,21',
  gs1AI3s: '240',
  useSerialNumberAsLotCode: false,
  modification: 0,
} as const;
const screw = '0100012345600012';
const plate = '0100012345600029';

afterEach(() => vi.useRealTimers());

beforeEach(async () => {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  await executeNonQuery(
    'customer',
    `INSERT INTO inventoryItem (userId, id, catNum, unitListPrice, capItem) VALUES (7, 1, 'SCREW', 1, 0), (7, 2, 'PLATE', 1, 0)`,
  );
  await executeNonQuery(
    'customer',
    `INSERT INTO gtinToInventoryItem VALUES (7, '${screw.slice(2)}', 1), (7, '${plate.slice(2)}', 2)`,
  );
});

type Placed = readonly [text: string, left: number, top: number, kind?: FoundCode['kind']];

/**
 * Codes of 300 by 40 pixels on a sheet that is held upright, then turned clockwise. "]C1" in front stands for a code that
 * says that it is GS1.
 */
function sheet(codes: readonly Placed[], quarterTurns = 0): FoundCode[] {
  const turn = (point: Point): Point => {
    let { x, y } = point;
    for (let turns = 0; turns < quarterTurns; turns++) [x, y] = [2000 - y, x];
    return { x, y };
  };
  return codes.map(([text, x, y, kind = 'line']) => ({
    text: text.replace(/^\]C1/, ''),
    kind,
    isGS1: text.startsWith(']C1'),
    corners: {
      topLeft: turn({ x, y }),
      topRight: turn({ x: x + 300, y }),
      bottomRight: turn({ x: x + 300, y: y + 40 }),
      bottomLeft: turn({ x, y: y + 40 }),
    },
  }));
}

async function group(codes: readonly FoundCode[], proximity = 100) {
  const { entries, leftOut } = await groupCatalogLotcode(codes, proximity, settings);
  return [...entries.map(({ texts, catalog, lotCode }) => `${catalog}${texts.rfid}/${lotCode}`), ...leftOut];
}

/** So tight that every lot is near two items. */
const tight: readonly Placed[] = [
  [screw, 0, 0],
  ['1730010010L1', 0, 55],
  [screw, 0, 110],
  ['1730010010L1', 0, 165],
  [plate, 0, 220],
  ['1730010010L2', 0, 275],
];

test.each([0, 1, 2, 3])(
  'each sticker of a tight sheet is an item with its own lot, %i quarter turns',
  async (turns) => {
    expect(await group(sheet(tight, turns))).toEqual(['SCREW/L1', 'SCREW/L1', 'PLATE/L2']);
  },
);

test.each<[string, readonly Placed[], readonly string[]]>([
  [
    'the whole item in one code',
    [
      [`${screw}10L3`, 0, 0],
      [`${screw}10L3`, 0, 60],
    ],
    ['SCREW/L3', 'SCREW/L3'],
  ],
  ['an HIBC code of 27 characters', [['+H12312345671/$$3300115L12C', 0, 0]], ['1234567/L1']],
  [
    'HIBC codes that end with a blank',
    [
      ['+H1231231 ', 0, 0],
      ['+25005L9  ', 0, 60],
    ],
    ['123/L9'],
  ],
  ['as it is printed', [[`(01)${screw.slice(2)}(10)L4(21)S9`, 0, 0, 'matrix']], ['SCREW/L4']],
  [
    'a number of the maker, and its lot',
    [
      ['240B-2', 0, 0],
      ['10L5', 0, 60],
    ],
    ['B-2/L5'],
  ],
  [
    'number and lot of the maker side by side, with a date and a quantity',
    [
      [']C1240AB-77', 0, 0],
      [']C110L240', 350, 0],
      [']C117300100', 0, 60],
      [']C1305', 350, 60],
    ],
    ['AB-77/L240'],
  ],
  ['a lot alone', [[']C110ALONE5', 0, 0]], ['Lot Code ALONE5']],
  [
    'an item with a quantity, and its lot',
    [
      [`]C1${screw}305`, 0, 0],
      [']C110L7', 0, 60],
    ],
    ['The barcode of 00012345600012 cannot be read. Type its catalog number and lot code.', 'Lot Code L7'],
  ],
  ['a number alone', [['OPK-1', 0, 0]], ['OPK-1/']],
  [
    'a tag below an item',
    [
      [screw, 0, 0],
      ['3034AB', 0, 60, 'QR'],
    ],
    ['SCREW/', '3034AB/'],
  ],
  [
    'a lot above its item',
    [
      ['1730010010L6', 0, 0],
      [screw, 0, 60],
    ],
    ['SCREW/', 'Lot Code L6'],
  ],
  ['an unknown item', [['0100012345600036', 0, 0]], ['Item you scanned is not in database: 00012345600036']],
])('on a sheet: %s', async (_, codes, items) => expect(await group(sheet(codes))).toEqual(items));

test.each<[string, readonly Placed[], readonly string[]]>([
  [
    'twice in one code for all',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L1`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'number and lot, and both in a second code beside',
    [
      [`]C1${screw}`, 0, 0],
      [']C110L1', 0, 60],
      [`]C1${screw}10L1|21S1`, 340, 30, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'the number again, without a lot',
    [
      [`]C1${screw}`, 0, 0],
      [`]C1${screw}10L1`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'HIBC and GS1',
    [
      ['+H123SCREW1C', 0, 0],
      ['+$L1LC', 0, 60],
      [`]C1${screw}10L1`, 0, 120, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'once more with a quantity',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L1|305`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'HIBC and GS1 of two items',
    [
      ['+H123SCREW1C', 0, 0],
      ['+$L1LC', 0, 60],
      [`]C1${plate}10L1`, 0, 120, 'matrix'],
    ],
    ['SCREW/L1', 'PLATE/L1'],
  ],
  [
    'two lots',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L2`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1', 'SCREW/L2'],
  ],
  [
    'codes that lie apart',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L1`, 0, 300, 'matrix'],
    ],
    ['SCREW/L1', 'SCREW/L1'],
  ],
])('a label that says the same in two kinds of barcodes is one unit: %s', async (_, codes, items) => {
  expect(await group(sheet(codes))).toEqual(items);
});

test.each([0, 1, 2, 3])('equal labels that lie close are as many units, %i quarter turns', async (turns) => {
  const label = (left: number, top: number): Placed[] => [
    [`]C1${screw}`, left, top],
    [']C110L1', left, top + 50],
    [`]C1${screw}10L1`, left, top + 100, 'matrix'],
  ];
  const labels = [0, 150, 300].flatMap((top) => [...label(0, top), ...label(320, top)]);
  expect(await group(sheet(labels, turns))).toEqual(Array(6).fill('SCREW/L1'));
  // One code was not found: the other kind still tells how many there are.
  const withoutMatrix = labels.filter((_, index) => index !== 2);
  expect(await group(sheet(withoutMatrix, turns))).toEqual(Array(6).fill('SCREW/L1'));
});

test('how near a lot must be is for the user to say', async () => {
  const far: readonly Placed[] = [
    ['OPK-1', 0, 0],
    ['L7', 10, 100],
  ];
  expect(await group(sheet(far), 50)).toEqual(['OPK-1/', 'L7/']);
  expect(await group(sheet(far), 60)).toEqual(['OPK-1/L7']);
});

const inColumn = (...texts: readonly string[]) => sheet(texts.map((text, index) => [text, 0, index * 60]));

test.each([
  ...['2029-05-31', '20290531', '31.05.2029', '31/05/2029', '05/31/2029', '2029-05', '05/2029', '2029/05'],
  // These begin like the GS1 fields for a lot and a serial number.
  ...['10/2029', '10.06.2029', '21/06/2029'],
  // An item can be used on its last day. 12 May has passed, but 5 December has not.
  ...['15.05.2029', '12/05/2029'],
])('the expiry date %s is no lot', async (date) => {
  vi.useFakeTimers({ now: new Date(2029, 4, 15, 18), toFake: ['Date'] });
  expect(await group(inColumn('OPK-1', date))).toEqual(['OPK-1/']);
  expect(await group(inColumn('OPK-1', date, 'L7'))).toEqual(['OPK-1/L7']);
});

test.each([
  // Passed.
  ...['2029-05-14', '20290514', '14.05.2029', '14/05/2029', '05/14/2029', '2029-04', '04/2029', '2029/04'],
  // Numbers that only look like a date.
  ...['052029', '202905', '290531', '310529', '053129', '45671012', '20291305'],
  // In no calendar.
  ...['31/31/2029', '30/02/2030', '31.06.2029', '05.31.2029', '13/2029', '00/2030', '2029/13'],
])('the text %s can be a lot', async (lot) => {
  vi.useFakeTimers({ now: new Date(2029, 4, 15, 18), toFake: ['Date'] });
  expect(await group(inColumn('OPK-1', lot))).toEqual([`OPK-1/${lot}`]);
});
