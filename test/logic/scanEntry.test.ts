import { beforeEach, expect, test } from 'vitest';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { copyUsage } from '../../src/bl/case/usageCopy.ts';
import { findInCatalog } from '../../src/bl/scans/scannedItem.ts';
import type { StickerEntry } from '../../src/bl/scans/stickers.ts';
import { postUsageList } from '../../src/bl/usage/postUsageList.ts';
import { type ScanEntry, submitScan } from '../../src/bl/usage/scanEntry.ts';
import { getEntries } from '../../src/bl/usage/usage.ts';
import { message } from '../../src/core/messages.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { nothingScanned, unsavedScans } from '../../src/ui/scans/scanRecord.ts';
import { addCase, column, emptyTables } from './caseSample.ts';
import { sampleCase } from './openCaseSample.ts';

const gtin = '00012345600012';
const otherGtin = '00012345600029';

let openCase: OpenCase;

beforeEach(async () => {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  await addCase(7, 5001);
  const rows = [
    `hospitals (userId, id, name, currencyCode, branchId, branchName) VALUES (7, 3, 'Northfield', 'CAD', 1, 'L')`,
    `inventoryItem (userId, id, catNum, unitListPrice, capItem) VALUES (7, 1, '10-22', 1, 0), (7, 2, 'B-2', 1, 0)`,
    `gtinToInventoryItem VALUES (7, '${gtin}', 1), (7, '${otherGtin}', 2)`,
    `assignedKits (userId, caseId, id, name) VALUES (7, 5001, 80, 'Knee')`,
    `kitItems (userId, id, kitId, catNum, lotCode, rfid) VALUES (7, 90, 80, 'K-1', 'KL', '255')`,
    `warehouses (userId, id, name, replAddresses, shipAddresses, includeInAudit, warehouseTypeId, branchId, branchName)
       VALUES (7, 60, 'Trunk', 11, 12, 1, 3, 1, 'L')`,
    `warehouseInventory (userId, warehouseId, catNum, lotCode, qty, rfid) VALUES (7, 60, 'W-1', 'WL', 1, '901')`,
  ];
  for (const row of rows) await executeNonQuery('customer', `INSERT INTO ${row}`);
  const { settings } = sampleCase();
  openCase = sampleCase({}, { settings: { ...settings, gs1AI2s: '01,10,17,21', gs1AI3s: '240' } });
  const addItems = { replenishTo: { id: 11, name: 'A' }, shipTo: { id: 12, name: 'B' } };
  openCase.usageChoices = { addItems, selectItems: addItems, location: undefined, method: undefined };
});

const entry = (catalog: string, lot = '', rfid = ''): ScanEntry => ({ catalog, lot, rfid, quantity: 1 });
const sticker = (catalog: string, lotCode = '', rfid = ''): StickerEntry => ({
  texts: { catalog, lot: lotCode, rfid },
  catalog,
  lotCode,
});
/** The texts that are shown in the fields again after a refusal. */
const left = (catalog: string, lot = '', rfid = '') => ({ catalog, lot, rfid });
const units = () => column("SELECT catalog || '/' || lotCode || '/' || rfid FROM usage ORDER BY id");

test.each([
  ['a barcode with the GTIN and the lot', entry(`01${gtin}1730010010L7`), '10-22/L7/'],
  ['a GTIN and its lot', entry(`01${gtin}`, '1730010010l7'), '10-22/L7/'],
  ['a GTIN and a plain lot', entry(`01${gtin}`, '240115'), '10-22/240115/'],
  [
    'a GTIN, and a second barcode with the same GTIN and the lot',
    entry(`01${gtin}`, `01${gtin}10L7`),
    '10-22/L7/',
  ],
  ['a GS1 barcode with the catalog number of the maker', entry('240B-2|10L8'), 'B-2/L8/'],
  [
    'a unit from two HIBC barcodes: one with the number, and one with the lot',
    entry('+H1231231X', '+25005L9CX'),
    '123/L9/',
  ],
  ['a unit from HIBC barcodes that end with a space', entry('+H1231231 ', '+25005L9  '), '123/L9/'],
  ['a typed number without a lot', entry(' ab-1 '), 'AB-1//'],
  ['the RFID tag of a kit item', entry('', '', ']C1fF'), 'K-1/KL/255'],
  ['the RFID tag of an item in a warehouse', entry('w1', '', '901'), 'W1/WL/901'],
  ['an unknown RFID tag', entry('', '', '0x10'), '//0x10'],
])('records %s', async (_, texts, unit) => {
  expect(await submitScan(openCase, texts)).toMatchObject({ result: 'written' });
  expect(await units()).toEqual([unit]);
});

test.each([
  ['an entry without any text', entry(' '), 'invalid', undefined],
  ['a number of 21 characters', entry('A23456789012345678901'), 'invalid', undefined],
  ['a GTIN that is not in the catalog', entry('010001234560003610L7'), [2022], undefined],
  [
    'a barcode of another item in place of the lot',
    entry(`01${gtin}`, `01${otherGtin}10L7`),
    'invalid',
    undefined,
  ],
  ['the same barcode in place of the lot', entry(`01${gtin}`, `01${gtin}`), 'invalid', undefined],
  ['a GTIN with a catalog number in place of the lot', entry(`01${gtin}`, '240B-2'), 'invalid', undefined],
  [
    'a plain number with a GS1 catalog number in place of the lot',
    entry('10-22', '240B-2'),
    'invalid',
    undefined,
  ],
  [
    'a plain number with another plain number in place of the lot',
    entry('10-22', 'B-2'),
    'invalid',
    undefined,
  ],
  ['a number with "|", which separates fields', entry('AB|1', 'L7'), 'invalid', undefined],
  ['an invalid RFID tag', entry('AB-1', '', 'xyz'), [1058], left('AB-1', '', 'xyz')],
  ['the RFID tag of another item', entry('K-2', 'K2', '255'), [2030, 2031], left('K-2', 'K2', '255')],
])('refuses %s', async (_, texts, reason, givenBack) => {
  const outcome = await submitScan(openCase, texts);
  expect(outcome.result === 'refused' ? outcome.errors.map(({ number }) => number) : outcome.result).toEqual(
    reason,
  );
  expect('left' in outcome ? outcome.left : undefined).toEqual(givenBack);
  expect(await units()).toEqual([]);
});

test('finds a typed number in the catalog, even if a longer number begins with the same digits', async () => {
  const item = { catalog: '7001', lotCode: 'L7', description: '', gtin: '', expirationDate: '' };
  const add = (id: number, catNum: string) =>
    executeNonQuery(
      'customer',
      "INSERT INTO inventoryItem (userId, id, catNum, description, unitListPrice, capItem) VALUES (7, ?, ?, '', 1, 0)",
      [id, catNum],
    );
  await add(3, '70-01-5');
  expect(await findInCatalog(item)).toBeUndefined();
  await add(4, '7001');
  expect(await findInCatalog(item)).toMatchObject({ catalog: '7001', lotCode: 'L7' });
});

test('records a number that is not in the catalog, and reports this unless the catalog is empty', async () => {
  const isUnknown = async (catalog: string) => {
    const outcome = await submitScan(openCase, entry(catalog, 'L7'));
    return outcome.result === 'written' && outcome.item.isUnknown;
  };
  const numbers = ['B-3', 'b-2', `01${gtin}`];
  expect(await Promise.all(numbers.map(isUnknown))).toEqual([true, false, false]);
  await executeNonQuery('customer', 'DELETE FROM inventoryItem');
  expect(await isUnknown('B-3')).toBe(false);
  expect(await units()).toHaveLength(4);
});

test('finds a catalog number whose dashes are missing on the label', async () => {
  await submitScan(openCase, entry('b2', 'L7'));
  expect(await column('SELECT catalog FROM usage')).toEqual(['B-2']);
});

test('records all scans in their order, even if they are faster than the database', async () => {
  const lots = Array.from({ length: 20 }, (_, index) => `L${index}`);
  await Promise.all(lots.map((lot) => submitScan(openCase, entry(`01${gtin}10${lot}`))));
  expect(await column('SELECT lotCode FROM usage ORDER BY id')).toEqual(lots);
  expect(await column('SELECT noSave FROM caseHeaders')).toEqual(['*']);
});

test('also discards a scan that is still being stored if the user leaves the case without saving', async () => {
  await copyUsage(openCase);
  const scan = submitScan(openCase, entry(`01${gtin}10L7`));
  await revertCase(openCase);
  await scan;
  expect(await units()).toEqual([]);
});

test('records an RFID tag only once in a case, even if it is scanned in another notation', async () => {
  await submitScan(openCase, { ...entry('', '', '255'), quantity: 3 });
  const again = await submitScan(openCase, entry('', '', '0xFF'));
  expect(again).toMatchObject({ errors: [{ number: 2033 }], left: left('') });
  expect(await units()).toHaveLength(1);
});

test('stores the chosen addresses, their warehouse and the currency of the hospital with each unit', async () => {
  await submitScan(openCase, { ...entry('AB-1'), quantity: 2 });
  const [unit, second] = await executeReader('customer', 'SELECT * FROM usage');
  expect(unit).toMatchObject({
    inventoryLoc: 11,
    shipTo: 12,
    warehouseId: 60,
    currencyCode: 'CAD',
    quantity: 1,
  });
  expect(second).toMatchObject({ quantity: 1 });
});

test('records scans even if the hospital of the case is no longer in the list', async () => {
  await executeNonQuery('customer', 'DELETE FROM hospitals');
  expect(await submitScan(openCase, entry('AB-1'))).toMatchObject({ result: 'written' });
  expect(await units()).toHaveLength(1);
});

test('records the items of a sheet in their order, and reports each refused item', async () => {
  await submitScan(openCase, entry('', '', '901'));
  const sheet = [
    sticker(`01${gtin}`, '10L7'),
    sticker('', '', '255'),
    sticker('A|B', 'L1'),
    sticker('', '', '0xFF'),
    sticker('', '', '901'),
    sticker('B-2'),
  ];
  expect(await postUsageList(openCase, sheet, 2)).toEqual([
    expect.stringContaining('A|B'),
    expect.stringMatching(/^0xFF\n.*0xFF/),
    expect.stringMatching(/^901\n.*901/),
  ]);
  expect((await units()).slice(1)).toEqual(['10-22/L7/', '10-22/L7/', 'K-1/KL/255', 'B-2//', 'B-2//']);
  // The list shows the last item first.
  const lines = await getEntries(openCase);
  expect(lines.map(({ catalog }) => catalog)).toEqual(['B-2', 'K-1', '10-22', 'W-1']);
});

test.each([0, 1, 11])('records no item of a sheet if the device is full after %i item(s)', async (room) => {
  await executeNonQuery('customer', `UPDATE caseHeaders SET noSave = ''`);
  await executeNonQuery(
    'customer',
    `CREATE TRIGGER full BEFORE INSERT ON usage WHEN (SELECT count(*) FROM usage) = ${room}
     BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  const sheet = Array.from({ length: 12 }, (_, index) => sticker('B-2', `L${index}`));
  const refusals = await postUsageList(openCase, sheet, 1);
  await executeNonQuery('customer', 'DROP TRIGGER full');
  expect(refusals).toEqual(
    sheet.map(({ lotCode }) => `B-2, ${lotCode}\n${message('msgErrorUsageNotSaved')}`),
  );
  expect(await units()).toEqual([]);
  expect(await column('SELECT noSave FROM caseHeaders')).toEqual(['']);
});

test('records no unit of an entry if the device gets full, and shows the item in its fields again', async () => {
  await executeNonQuery(
    'customer',
    `CREATE TRIGGER full BEFORE INSERT ON usage WHEN (SELECT count(*) FROM usage) = 2
     BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  const three = { ...entry(`01${gtin}`, '10L7'), quantity: 3 };
  const outcome = await submitScan(openCase, three);
  await executeNonQuery('customer', 'DROP TRIGGER full');
  expect(outcome).toMatchObject({ errors: [{ number: 1058 }], left: left('10-22', 'L7') });
  expect(await units()).toEqual([]);
});

test.each([
  ['once if it waits for its number', 'L1 is not added yet: scan its catalog number.', ''],
  ['again if an equal one was refused before', 'L1 was not added: its catalog number is missing.', '; L1'],
])('names a scanned lot for the next sign-in %s', (_, text, more) => {
  const texts = { catalog: '', lot: 'L1', rfid: '' };
  const scans = unsavedScans({ ...nothingScanned, texts, answers: [{ text, kind: 'refusal' }] });
  expect(scans).toEqual({ scans: text + more });
});
