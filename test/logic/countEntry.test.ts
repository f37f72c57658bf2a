import dayjs from 'dayjs';
import { beforeEach, expect, test } from 'vitest';
import { submitCount } from '../../src/bl/counts/countEntry.ts';
import { readExpiry } from '../../src/bl/counts/expiry.ts';
import { app } from '../../src/bl/settings/app.ts';
import { customerSettings } from '../../src/bl/settings/customerSettings.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import type { ScannedUnit } from '../../src/database/counts/inventoryCountWarehouse.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { emptyTables } from './caseSample.ts';

const gtin = '00012345600012';
const otherGtin = '00012345600029';

let saved: ScannedUnit[] = [];

beforeEach(async () => {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  app.customerSettings = { ...customerSettings(), gs1AI2s: '01,10,17,21', gs1AI3s: '240' };
  for (const row of [
    `inventoryItem (userId, id, catNum, unitListPrice, capItem) VALUES (7, 1, '240-7', 1, 0)`,
    `gtinToInventoryItem VALUES (7, '${gtin}', 1)`,
  ]) {
    await executeNonQuery('customer', `INSERT INTO ${row}`);
  }
  saved = [];
});

const submit = (catalog: string, lot = '') =>
  submitCount({ catalog, lot, rfid: '' }, async (unit) => void saved.push(unit));

test.each([
  ['GTIN, date and lot in one scan', [`01${gtin}1730010010l7`], [gtin, '240-7', 'L7', '300100']],
  ['date and lot in a second scan', [`01${gtin}`, '1726120010L7'], [gtin, '240-7', 'L7', '261200']],
  ['no lot', [`01${gtin}17300101`], [gtin, '240-7', '', '300101']],
  ["the maker's number instead of a GTIN", ['240b-2|1730010110L8'], ['', 'B-2', 'L8', '300101']],
  ['HIBC barcodes that end with a space', ['+H1231231 ', '+25005L9  '], ['', '123', 'L9', '']],
  ['plain texts', ['ab-1', 'l9'], ['', 'AB-1', 'L9', '']],
  ['a known catalog number that begins like GS1', ['240-7', '10442'], ['', '240-7', '10442', '']],
  [
    'a catalog number that begins like GS1, and a lot that is marked as GS1',
    ['240-7', ']C110442'],
    ['', '240-7', '442', ''],
  ],
  ['an unknown number that begins like GS1', ['240-8', '10442'], ['', '-8', '442', '']],
])('counts a unit with %s', async (_, [catalog = '', lot], unit) => {
  expect(await submit(catalog, lot)).toMatchObject({ result: 'written' });
  expect(saved.map(Object.values)).toEqual([unit]);
});

test.each([
  ['a lot that contains "|"', 'AB-1', 'A|B', 'invalid'],
  ['a number of 21 characters', 'A23456789012345678901', '', 'invalid'],
  ['the barcode of another item instead of the lot', `01${gtin}`, `01${otherGtin}10L7`, 'invalid'],
  ['a GTIN that is not in the catalog', `01${otherGtin}10L7`, '', 2053],
])('refuses %s', async (_, catalog, lot, reason) => {
  const outcome = await submit(catalog, lot);
  expect(outcome.result === 'refused' ? outcome.errors[0]?.number : outcome.result).toBe(reason);
  expect(saved).toEqual([]);
});

test('returns the complete texts of a unit that could not be stored', async () => {
  const scan = `01${gtin}17300101`;
  const outcome = await submitCount({ catalog: scan, lot: '10L7', rfid: '' }, () => Promise.reject());
  expect(outcome).toMatchObject({ errors: [{ number: 1043 }], left: { catalog: scan, lot: 'L7' } });
  const plain = await submitCount({ catalog: '240-7', lot: '240115', rfid: '' }, () => Promise.reject());
  expect(plain).toMatchObject({ left: { catalog: '240-7', lot: '240115' } });
});

test.each([
  ['260310', '2026-03-10', 0, 'expired'],
  ['260307', '2026-03-07', -3, 'expired'],
  ['260320', '2026-03-20', 10, 'warning'],
  ['260409', '2026-04-09', 30, 'warning'],
  ['260410', '2026-04-10', 31, 'good'],
  // Day 00 means the last day of the month.
  ['260200', '2026-02-28', -10, 'expired'],
  ['261200', '2026-12-31', 296, 'good'],
])('reads the expiry date %s as %s, which is in %i days: %s', (text, date, days, state) => {
  const expiry = readExpiry(text, 30, new Date(2026, 2, 10, 23, 30));
  expect({ ...expiry, date: dayjs(expiry?.date).format('YYYY-MM-DD') }).toEqual({ date, days, state });
  expect(readExpiry('', 30)).toBeUndefined();
});
