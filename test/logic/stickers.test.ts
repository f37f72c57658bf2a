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

/** Returns barcodes of 300 by 40 pixels on a sheet that is turned clockwise. "]C1" marks a barcode as GS1. */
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

/** Stickers so close to each other that a lot can be near two catalog numbers. */
const tight: readonly Placed[] = [
  [screw, 0, 0],
  ['1730010010L1', 0, 55],
  [screw, 0, 110],
  ['1730010010L1', 0, 165],
  [plate, 0, 220],
  ['1730010010L2', 0, 275],
];

test.each([0, 1, 2, 3])(
  'combines each number with the lot of its own sticker on a tight sheet, after %i quarter turn(s)',
  async (turns) => {
    expect(await group(sheet(tight, turns))).toEqual(['SCREW/L1', 'SCREW/L1', 'PLATE/L2']);
  },
);

test.each<[string, readonly Placed[], readonly string[]]>([
  [
    'two stickers with number and lot in one barcode',
    [
      [`${screw}10L3`, 0, 0],
      [`${screw}10L3`, 0, 60],
    ],
    ['SCREW/L3', 'SCREW/L3'],
  ],
  ['an HIBC barcode of 27 characters', [['+H12312345671/$$3300115L12C', 0, 0]], ['1234567/L1']],
  [
    'HIBC barcodes that end with a space',
    [
      ['+H1231231 ', 0, 0],
      ['+25005L9  ', 0, 60],
    ],
    ['123/L9'],
  ],
  [
    'a barcode with parentheses, as in the printed text',
    [[`(01)${screw.slice(2)}(10)L4(21)S9`, 0, 0, 'matrix']],
    ['SCREW/L4'],
  ],
  [
    'a catalog number of the maker, and its lot',
    [
      ['240B-2', 0, 0],
      ['10L5', 0, 60],
    ],
    ['B-2/L5'],
  ],
  [
    'a catalog number and its lot side by side, above a date and a quantity',
    [
      [']C1240AB-77', 0, 0],
      [']C110L240', 350, 0],
      [']C117300100', 0, 60],
      [']C1305', 350, 60],
    ],
    ['AB-77/L240'],
  ],
  ['a lot without a number', [[']C110ALONE5', 0, 0]], ['Lot Code ALONE5']],
  [
    'a number with a quantity in the same barcode, and its lot',
    [
      [`]C1${screw}305`, 0, 0],
      [']C110L7', 0, 60],
    ],
    ['The barcode of 00012345600012 cannot be read. Type its catalog number and lot code.', 'Lot Code L7'],
  ],
  ['a number without a lot', [['OPK-1', 0, 0]], ['OPK-1/']],
  [
    'an RFID tag below a number',
    [
      [screw, 0, 0],
      ['3034AB', 0, 60, 'QR'],
    ],
    ['SCREW/', '3034AB/'],
  ],
  [
    'a lot above a number',
    [
      ['1730010010L6', 0, 0],
      [screw, 0, 60],
    ],
    ['SCREW/', 'Lot Code L6'],
  ],
  [
    'a GTIN that is not in the catalog',
    [['0100012345600036', 0, 0]],
    ['Item you scanned is not in database: 00012345600036'],
  ],
])('finds the units on a sheet: %s', async (_, codes, items) =>
  expect(await group(sheet(codes))).toEqual(items),
);

test.each<[string, readonly Placed[], readonly string[]]>([
  [
    'one unit if two barcodes contain the same number and lot',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L1`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'one unit if a third barcode repeats the number and the lot',
    [
      [`]C1${screw}`, 0, 0],
      [']C110L1', 0, 60],
      [`]C1${screw}10L1|21S1`, 340, 30, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'one unit if a barcode with the lot repeats the number',
    [
      [`]C1${screw}`, 0, 0],
      [`]C1${screw}10L1`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'one unit if HIBC and GS1 barcodes contain the same number and lot',
    [
      ['+H123SCREW1C', 0, 0],
      ['+$L1LC', 0, 60],
      [`]C1${screw}10L1`, 0, 120, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'one unit if only one of two equal barcodes has a quantity',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L1|305`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1'],
  ],
  [
    'two units if HIBC and GS1 barcodes contain different numbers',
    [
      ['+H123SCREW1C', 0, 0],
      ['+$L1LC', 0, 60],
      [`]C1${plate}10L1`, 0, 120, 'matrix'],
    ],
    ['SCREW/L1', 'PLATE/L1'],
  ],
  [
    'two units if the lots are different',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L2`, 0, 60, 'matrix'],
    ],
    ['SCREW/L1', 'SCREW/L2'],
  ],
  [
    'two units if the barcodes are far from each other',
    [
      [`]C1${screw}10L1`, 0, 0],
      [`]C1${screw}10L1`, 0, 300, 'matrix'],
    ],
    ['SCREW/L1', 'SCREW/L1'],
  ],
])('counts %s', async (_, codes, items) => {
  expect(await group(sheet(codes))).toEqual(items);
});

test.each([0, 1, 2, 3])(
  'counts each of several equal labels that are close to each other, after %i quarter turn(s)',
  async (turns) => {
    const label = (left: number, top: number): Placed[] => [
      [`]C1${screw}`, left, top],
      [']C110L1', left, top + 50],
      [`]C1${screw}10L1`, left, top + 100, 'matrix'],
    ];
    const labels = [0, 150, 300].flatMap((top) => [...label(0, top), ...label(320, top)]);
    expect(await group(sheet(labels, turns))).toEqual(Array(6).fill('SCREW/L1'));
    // If one matrix code was not found, the other barcodes still show how many labels there are.
    const withoutMatrix = labels.filter((_, index) => index !== 2);
    expect(await group(sheet(withoutMatrix, turns))).toEqual(Array(6).fill('SCREW/L1'));
  },
);

test('combines a number and a lot only within the distance that the user has set', async () => {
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
  // An item can still be used on its last day. The other text can mean 12 May, which is over, or 5 December.
  ...['15.05.2029', '12/05/2029'],
])('does not take the expiry date %s for a lot', async (date) => {
  vi.useFakeTimers({ now: new Date(2029, 4, 15, 18), toFake: ['Date'] });
  expect(await group(inColumn('OPK-1', date))).toEqual(['OPK-1/']);
  expect(await group(inColumn('OPK-1', date, 'L7'))).toEqual(['OPK-1/L7']);
});

test.each([
  // Dates that are over.
  ...['2029-05-14', '20290514', '14.05.2029', '14/05/2029', '05/14/2029', '2029-04', '04/2029', '2029/04'],
  // Numbers that only look like a date.
  ...['052029', '202905', '290531', '310529', '053129', '45671012', '20291305'],
  // Dates that do not exist.
  ...['31/31/2029', '30/02/2030', '31.06.2029', '05.31.2029', '13/2029', '00/2030', '2029/13'],
])('accepts the text %s as a lot', async (lot) => {
  vi.useFakeTimers({ now: new Date(2029, 4, 15, 18), toFake: ['Date'] });
  expect(await group(inColumn('OPK-1', lot))).toEqual([`OPK-1/${lot}`]);
});
