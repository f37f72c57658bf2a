import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { inventoryItem } from '../../src/bl/lists/inventoryItem.ts';
import { STATUS_CODE } from '../../src/core/enums.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { type CatalogRecord, inventoryItem as table } from '../../src/database/lists/inventoryItem.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { startDatabases } from '../../src/database/start.ts';
import { methods } from '../../src/synchronization/methods.ts';

const item = (id: number, values: Partial<CatalogRecord> = {}): CatalogRecord => ({
  id,
  catNum: `N-${id}`,
  lstpc: 12.5,
  capItem: 0,
  ...values,
});

const gtin = (id: number, code = `0200${id}`) => ({ gtin: code, inventoryItemId: id });

/** Answers the next requests with these batches. Then the connection is lost. */
function answer(service: 'getUserCatalogV4' | 'getUserCatalogGtinsV4', ...batches: unknown[][]) {
  const field = service === 'getUserCatalogV4' ? 'masterPartsFileWSes' : 'gtinWSes';
  const request = vi
    .spyOn(methods, service)
    .mockResolvedValue({ status: STATUS_CODE.ERROR, data: undefined });
  for (const [position, batch] of batches.entries()) {
    const data = { [field]: batch, hasMore: position < 2 };
    request.mockResolvedValueOnce({ status: STATUS_CODE.OK, data });
  }
  return request;
}

const stored = async () =>
  (await table.getPage(7, '', '', 0, 50))?.map(({ id, unitListPrice }) => [id, unitListPrice]);
const download = (onUpdate?: () => void) => inventoryItem.downloadInventoryItems('north', 7, 's1', onUpdate);
const downloadGtins = (onUpdate?: () => void, total?: number) =>
  inventoryItem.downloadGtins('north', 7, 's1', onUpdate, total);

beforeAll(async () => {
  await startDatabases();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7, sessionId: 's1' });
  await createCustomer('north');
});

beforeEach(async () => {
  vi.restoreAllMocks();
  await table.deleteItems(7);
  await table.deleteGtins(7);
});

test('downloads the catalog batch by batch, and reports the number of downloaded items', async () => {
  await table.saveItems(7, [item(1, { lstpc: 1 }), item(9)]);
  await table.saveItems(8, [item(9)]);
  const request = answer(
    'getUserCatalogV4',
    [item(1), item(2)],
    [item(3), item(2, { lstpc: 99 })],
    [item(4)],
  );
  const onUpdate = vi.fn();
  await download(onUpdate);
  expect(request.mock.calls.map(([values]) => values)).toEqual(
    [1, 2, 3].map((batchNumber) => ({ customer: 'north', sessionId: 's1', batchNumber })),
  );
  expect(onUpdate.mock.calls).toEqual([[2], [3], [4]]);
  expect(await stored()).toEqual([
    [1, 12.5],
    [2, 99],
    [3, 12.5],
    [4, 12.5],
  ]);
  expect(await table.count(8)).toBe(1);
});

test('loses no item and no GTIN when the connection breaks between two batches', async () => {
  await table.saveItems(7, [item(1, { lstpc: 1 }), item(2, { lstpc: 1 }), item(3, { lstpc: 1 })]);
  answer('getUserCatalogV4', [item(3), item(4)]);
  await expect(download()).rejects.toMatchObject({ number: 1124 });
  expect(await stored()).toEqual([
    [1, 1],
    [2, 1],
    [3, 12.5],
    [4, 12.5],
  ]);

  await table.saveGtins(7, [gtin(1, 'a'), gtin(1, 'b')]);
  answer('getUserCatalogGtinsV4', [gtin(3, 'b'), gtin(4, 'c')]);
  await expect(downloadGtins()).rejects.toMatchObject({ number: 1129 });
  const found = await Promise.all(['a', 'b', 'c'].map(inventoryItem.findCatalogNumber));
  expect([await table.countGtins(7), ...found.map((row) => row?.catNum)]).toEqual([3, 'N-1', 'N-3', 'N-4']);
});

test('replaces the only item of a catalog', async () => {
  for (const lstpc of [1, 2]) {
    answer('getUserCatalogV4', [], [], [item(1, { lstpc })]);
    await download();
    expect(await stored()).toEqual([[1, lstpc]]);
  }
});

test('replaces the GTINs, and counts a pair twice if the server sends it twice', async () => {
  await table.saveGtins(7, [gtin(1, 'old')]);
  const onUpdate = vi.fn();
  answer('getUserCatalogGtinsV4', [gtin(1)], [gtin(1), gtin(2)], [gtin(3)]);
  await downloadGtins(onUpdate);
  expect(onUpdate).toHaveBeenLastCalledWith(4);
  expect([await inventoryItem.findCatalogNumber('old'), await table.countGtins(7)]).toEqual([null, 4]);
});

/**
 * Downloads again after a lost connection. Returns the numbers of the batches that the second download has requested.
 */
async function downloadInTwoRuns(meanwhile: () => unknown = () => undefined): Promise<unknown[]> {
  await table.saveGtins(7, [gtin(1, 'old')]);
  answer('getUserCatalogGtinsV4', [gtin(1)], [gtin(2), gtin(2)]);
  await expect(downloadGtins(undefined, 4)).rejects.toMatchObject({ number: 1129 });
  const total = await meanwhile();
  const request = answer('getUserCatalogGtinsV4', [gtin(3)], [], []);
  await downloadGtins(undefined, typeof total === 'number' ? total : 4);
  return request.mock.calls.slice(-3).map(([{ batchNumber }]) => batchNumber);
}

test('continues with the batch at which the last download was interrupted', async () => {
  expect(await downloadInTwoRuns()).toEqual([3, 4, 5]);
  expect([await inventoryItem.findCatalogNumber('old'), await table.countGtins(7)]).toEqual([null, 4]);
});

test.each([
  ['the server has another number of entries', () => 5],
  ['a day has passed', () => void vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 25 * 3_600_000)],
  ['the GTINs were deleted', () => table.deleteGtins(7)],
])('downloads all batches again if %s', async (_, meanwhile) => {
  expect(await downloadInTwoRuns(meanwhile)).toEqual([1, 2, 3]);
  expect(await table.countGtins(7)).toBe(1);
});

test('reports a record that cannot be stored with the error number of its list', async () => {
  answer('getUserCatalogV4', [{ ...item(1), catNum: null }]);
  await expect(download()).rejects.toMatchObject({ number: 1124 });
  answer('getUserCatalogGtinsV4', [{ ...gtin(1), gtin: null }]);
  await expect(downloadGtins()).rejects.toMatchObject({ number: 1128 });
});

test('decodes the description of an item, and does not change a description that is not encoded', async () => {
  await table.saveItems(7, [
    item(1, { description: 'Stem+%C3%B8+9%2B%25' }),
    item(2, { description: '100% steel+' }),
  ]);
  const rows = await inventoryItem.getByIds('1,2');
  expect(rows?.map(({ description, currencyCode, ptype }) => [description, currencyCode, ptype])).toEqual([
    ['Stem ø 9+%', 'USD', ''],
    ['100% steel+', 'USD', ''],
  ]);
  expect(await inventoryItem.getByIds('3')).toBeNull();
});

test.each([
  ['ab 12', '', ['AB-1234', 'ab 12']],
  ['b', '', ['b_9']],
  ['%2', '', ['AB-1234', 'ab 12']],
  ['AB12', '', ['AB-1234', 'ab 12']],
  ['a_-1', '', ['AB-1234', 'ab 12']],
  ['', 'long & stem', ['AB-1234', 'b_9']],
  ['', 'long STEM', ['AB-1234', 'b_9']],
  ['ab', 'stem', ['AB-1234']],
  ['x', '', undefined],
])(
  'returns $2 for a search with the catalog number "%s" and the description "%s"',
  async (cat, desc, expected) => {
    await table.saveItems(7, [
      item(1, { catNum: 'b_9', description: 'Long stem' }),
      item(2, { catNum: 'ab 12', description: 'Screw' }),
      item(3, { catNum: 'AB-1234', description: 'Extra long-stem', capItem: 1 }),
    ]);
    expect((await inventoryItem.getPage(cat, desc, 0, 50))?.map(({ catNum }) => catNum)).toEqual(expected);
  },
);

test('returns the catalog page by page, and leaves out items with a price cap if items are requested', async () => {
  await table.saveItems(
    7,
    [1, 2, 3, 4, 5].map((id) => item(id, { capItem: id === 2 ? 1 : 0 })),
  );
  const ids = async (page: Promise<{ id: number }[] | null>) => (await page)?.map(({ id }) => id);
  expect(await ids(inventoryItem.getPage('', '', 1, 2))).toEqual([3, 4]);
  expect(await ids(inventoryItem.getPageNoCapItem('', '', 0, 3))).toEqual([1, 3, 4]);
  expect(await inventoryItem.getPage('', '', 3, 2)).toBeNull();
});
