import { describe, expect, test } from 'vitest';
import {
  namesItem,
  parseAllBarcodes,
  readItem,
  readScan,
  type ScanSettings,
} from '../../src/external/barcodes.ts';
import { splitGS1 } from '../../src/external/gs1.ts';

const settings: ScanSettings = {
  gs1AI2s: '01,10,17,21',
  gs1AI3s: '240',
  useSerialNumberAsLotCode: false,
  modification: 0,
};
const allAIs = { gs1AI2s: '01,10,11,17,21,22,91', gs1AI3s: '240,241' };
const gtin = '00380740000011';
const separator = '\u001D';

describe('GS1', () => {
  test.each([
    ['GTIN, expiry date and lot', `01${gtin}1726123110LOT-7`, { '01': gtin, '17': '261231', '10': 'LOT-7' }],
    [
      'the lot first and the GTIN last',
      `10LOT-7|1726120001${gtin}`,
      { '10': 'LOT-7', '17': '261200', '01': gtin },
    ],
    [
      'character 29 between the fields and at the beginning',
      `${separator}10A1${separator}21S9${separator}`,
      { '10': 'A1', '21': 'S9' },
    ],
    ['a lot without a separator at its end, which contains all that follows', '10A121S9', { '10': 'A121S9' }],
    ['two scans in separate lines', '10A1\r\n17261231\n', { '10': 'A1', '17': '261231' }],
    ['two lots, of which the last is used', '10A1|10B2', { '10': 'B2' }],
    ['production date and catalog number', '11250101240CAT/1', { '11': '250101', '240': 'CAT/1' }],
    ['month, year and lot in one field', '220125ABCX', { '22': '0125ABCX', '17': '250100', '10': 'ABC' }],
    ['nothing but line ends', '\r\n', {}],
  ])('splits a text with %s', (_, text, expected) => {
    const catalog = '01' in expected ? { '240': gtin } : {};
    expect(Object.fromEntries(splitGS1(text, allAIs) ?? [['none', '']])).toEqual({ ...expected, ...catalog });
  });

  test.each([
    ['a lot of 21 characters', `10${'A'.repeat(21)}`],
    ['a space in the lot', '10A 1'],
    ['an empty lot', '10|17261231'],
    ['a GTIN of 13 digits', '010038074000001'],
    ['a letter after the GTIN', `01${gtin}X`],
    ['the separator "|" at its beginning', `|01${gtin}`],
    ['month 13', '221325ABCX'],
    ['a field that the branch does not accept', '3012'],
  ])('does not split a text with %s', (_, text) => {
    expect(splitGS1(text, allAIs)).toBeUndefined();
  });

  test.each([
    [null, '240'],
    ['01', null],
    ['', ''],
  ])('is switched off if the branch accepts the fields %j and %j', (gs1AI2s, gs1AI3s) => {
    expect(splitGS1(`01${gtin}`, { gs1AI2s, gs1AI3s })).toBeUndefined();
  });
});

test.each([
  ['', '', '', ''],
  [' cat-1 ', 'lot 2', 'cat-1', 'lot 2'],
  [`CAT1${separator}`, 'L2', 'CAT1', 'L2'],
  ['240CAT-1|10L2', '', 'CAT-1', 'L2'],
  ['240CAT-1', '10L2', 'CAT-1', 'L2'],
  ['240CAT-1', 'L2', '240CAT-1', 'L2'],
  [`01${gtin}`, '', gtin, ''],
  // HIBC with the number and the lot in separate barcodes.
  ['+H123CAT7781C', '+25365LOT9LC', 'CAT778', 'LOT9'],
  ['*+H123CAT7781C*', '+$LOT9LC', 'CAT778', 'LOT9'],
  ['+H1', '+$$3261231LOT9LC', 'H1', 'LOT9'],
  ['', '+$$8053261231LOT9LC', '', 'LOT9'],
  ['', '+$$9000053261231LOT9LC', '', 'LOT9'],
  ['', '+$$1226LOT9LC', '', 'LOT9'],
  ['', '+$$526365LOT9LC', '', 'LOT9'],
  ['', '+$$7LOT9LC', '', 'LOT9LC'],
  ['', '+$$7LOT9L ', '', 'LOT9L'],
  ['', '+$', '', '+$'],
  // HIBC with number and lot in one barcode. The text in the lot field is ignored.
  ['+H123CAT7781/$$526365LOT9C', 'L2', 'CAT778', 'LOT'],
  ['+H123CAT7781/$$526365LOT9 ', 'L2', 'CAT778', 'LOT'],
  ['/$$526365LOT9C', 'L2', '/$$526365LOT9C', 'L2'],
  ['+H123CAT7781/$LOT9C', '', 'CAT778', 'LOT9'],
  ['*+H123CAT7781/25365LOT9C*', '', 'CAT778', 'LOT9'],
  ['+H123CAT7781/$LOT9/16D20261231C', '', 'CAT778', 'LOT9'],
  ['AB-1/25365X', '', 'AB-1/25365X', ''],
  ['AB-1/$2', '', 'AB-1/$2', ''],
])('reads the catalog field %j and the lot field %j as %j and %j', (catalogText, lotText, catalog, lot) => {
  expect(parseAllBarcodes(catalogText, lotText, settings)).toEqual([catalog, lot]);
});

/** Adds the check character of HIBC, which can be a space. */
function withCheck(text: string): string {
  const characters = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%';
  const sum = [...text].reduce((total, character) => total + characters.indexOf(character), 0);
  return text + characters.charAt(sum % 43);
}

test.each<[string, (lot: string) => [item: string, lot: string]]>([
  ['"+$"', (lot) => ['', `+$${lot}`]],
  ['"+" and a day', (lot) => ['', `+25365${lot}`]],
  ['"+$$" and a date', (lot) => ['', `+$$3261231${lot}`]],
  ['"/$"', (lot) => [`/$${lot}`, '']],
  ['"/" and a day', (lot) => [`/25365${lot}`, '']],
])(
  'reads the whole number and the whole lot from HIBC barcodes if the lot follows %s, with every check character',
  (_, form) => {
    const ends = new Set<string>();
    for (let count = 100; count < 1100; count++) {
      const [number, lot] = [`C${count}`, `L${count * 7}`];
      const [rest, second] = form(lot);
      const first = withCheck(`+H123${number}1${rest}`);
      // The second barcode repeats the check character of the first.
      const scans = { catalog: first, lot: second && withCheck(second + first.slice(-1)) };
      expect(readItem(scans, settings), JSON.stringify(scans)).toMatchObject({ catalog: number, lot });
      ends.add((scans.lot || first).slice(-1));
    }
    expect(ends.size).toBe(43);
  },
);

test('removes a date between "+$" and a long lot only if the parse method is "Modification 001"', () => {
  const lot = (modification: 0 | 1, text: string) =>
    parseAllBarcodes('', text, { ...settings, modification })[1];
  expect([lot(0, '+$26365LOT4567LC'), lot(1, '+$26365LOT4567LC')]).toEqual(['26365LOT4567', 'LOT4567']);
  expect([lot(0, '+$LOT9LC'), lot(1, '+$LOT9LC')]).toEqual(['LOT9', 'LOT9']);
  const combined = (modification: 0 | 1) =>
    parseAllBarcodes('+H123CAT7781/$26365LOT4567C', '', { ...settings, modification })[1];
  expect([combined(0), combined(1)]).toEqual(['26365LOT4567', 'LOT4567']);
});

const whole = `01${gtin}1726123110L2|21S3`;

test('recognises whether a scan contains a GTIN, a catalog number, a whole item, a lot, or something else', () => {
  const expirationDate = '261231';
  const serials = { ...settings, useSerialNumberAsLotCode: true };
  expect(readScan(whole, settings)).toEqual({ kind: 'GTIN', gtin, lot: 'L2', expirationDate });
  expect(readScan(whole, serials)).toEqual({ kind: 'GTIN', gtin, lot: 'S3', expirationDate });
  expect(readScan(`01${gtin}`, serials)).toEqual({ kind: 'GTIN', gtin, lot: '', expirationDate: '' });
  expect(readScan('10L2|240CAT-1', settings)).toEqual({
    kind: 'catalog',
    catalog: 'CAT-1',
    lot: 'L2',
    expirationDate: '',
  });
  expect(readScan('+H123CAT7781/$$3261231AC', settings)).toEqual({
    kind: 'combined',
    catalog: 'CAT778',
    lot: '',
  });
  expect(readScan('+H123CAT7781C', settings)).toMatchObject({ kind: 'catalog', catalog: 'CAT778', lot: '' });
  expect(readScan('1726120010L2', settings)).toEqual({ kind: 'lot', lot: 'L2', expirationDate: '261200' });
  expect(readScan('10L2', settings)).toEqual({ kind: 'text' });
  expect(readScan(']C110L2', settings)).toEqual({ kind: 'lot', lot: 'L2', expirationDate: '' });
  expect(readScan(']d217261231', settings)).toEqual({ kind: 'other', expirationDate });
});

const item = `01${gtin}`;

test.each([
  // Two scanned texts, and the number, lot and expiry date that they contain.
  [item, '10L2|21S3', gtin, 'L2', ''],
  [item, '1726123110L2', gtin, 'L2', '261231'],
  [item, 'l2', gtin, 'l2', ''],
  [`${item}17261231`, '+$LOT9LC', gtin, 'LOT9', '261231'],
  [`]d2${separator}${whole}`, '', gtin, 'L2', '261231'],
  [`]C1${item}`, ']C110L2', gtin, 'L2', ''],
  [']C0AB-1', ']C0L2', 'AB-1', 'L2', ''],
  // "]C0" and "]A0" mark barcodes that are not GS1, although their digits look like GS1 fields.
  [']C02100-55', ']C0240115', '2100-55', '240115', ''],
  [']A0240-117', ']A010442', '240-117', '10442', ''],
  [`]C1${item}`, ']C010442', gtin, '10442', ''],
  [`]C0${item}`, ']C010L2', gtin, 'L2', ''],
  [']C0+H123CAT7781 ', ' ]C0+$LOT9  \r\n', 'CAT778', 'LOT9', ''],
  ['AB-1', '1021', 'AB-1', '1021', ''],
  ['AB-1', '1726123110L2', 'AB-1', 'L2', '261231'],
  ['240AB-1', '10L2', 'AB-1', 'L2', ''],
  ['AB-1', ']C110L2', 'AB-1', 'L2', ''],
  [']C1240AB-1', ']d210L2', 'AB-1', 'L2', ''],
  [']C1240AB-1', 'L2', 'AB-1', 'L2', ''],
  [']C110L2', '', '', 'L2', ''],
  [item, ']C117261231', gtin, '', '261231'],
  // Field 30 is a quantity, which the branch does not accept.
  [item, ']C110L2|305', gtin, '', ''],
  [']C1305', '', '', '', ''],
])(
  'reads the scans %j and %j as number %j, lot %j and date %j',
  (first, second, number, lot, expirationDate) => {
    const read = readItem({ catalog: first, lot: second }, settings);
    expect([read.gtin || read.catalog, read.lot, read.expirationDate]).toEqual([number, lot, expirationDate]);
  },
);

test('does not change typed texts, except texts that only a scanner can have typed', () => {
  const read = (catalog: string, lot: string) => {
    const { gtin: scanned, ...typed } = readItem({ catalog, lot, typed: ['catalog', 'lot'] }, settings);
    return [scanned || typed.catalog, typed.lot];
  };
  expect(read('240-7', '')).toEqual(['240-7', '']);
  expect(read('240-7', '1021')).toEqual(['240-7', '1021']);
  expect(read(item, '21A')).toEqual([gtin, '21A']);
  expect(read(whole, '')).toEqual([gtin, 'L2']);
  expect(read('+H123CAT7781C', '1726123110L2')).toEqual(['CAT778', 'L2']);
});

test.each([
  [item, true],
  ['+H123CAT7781C', true],
  ['+H123CAT7781/$LOT9C', true],
  ['240CAT-1|10L2', true],
  [']C1240CAT-1', true],
  // Lots. The first two are dates, but look like GS1 field 240.
  ['240115', false],
  [']C0240115', false],
  ['1726123110L2', false],
  ['+$LOT9LC', false],
  ['L2', false],
])('decides whether the scan %j names an item: %s', (text, expected) => {
  expect(namesItem(text, settings)).toBe(expected);
});
