import { beforeEach, expect, test, vi } from 'vitest';
import { locationInventory } from '../../src/bl/lists/locationInventory.ts';
import { STATUS_CODE } from '../../src/core/enums.ts';
import { warehouseInventory } from '../../src/database/lists/warehouseInventory.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { methods } from '../../src/synchronization/methods.ts';
import { column, emptyTables } from './caseSample.ts';

const line = (catNum: string, values = {}) => ({
  catNum,
  lotCode: 'L1',
  description: `Screw ${catNum}`,
  listPrice: 1,
  currencyCode: 'USD',
  kitName: '',
  qty: 2,
  rfid: '',
  businessUnitId: 9,
  ...values,
});

/** Answers with these batches, each of which says that more will follow. Then the server fails. */
function answer(...batches: unknown[][]) {
  const request = vi
    .spyOn(methods, 'getWarehouseInventoryV2')
    .mockResolvedValue({ status: STATUS_CODE.ERROR, data: undefined });
  for (const warehouseInventoryWSes of batches) {
    request.mockResolvedValueOnce({
      status: STATUS_CODE.OK,
      data: { warehouseInventoryWSes, hasMore: true },
    });
  }
  return request;
}

const stored = () => column('SELECT catNum FROM warehouseInventory WHERE warehouseId = 60 ORDER BY catNum');

beforeEach(async () => {
  vi.restoreAllMocks();
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7, sessionId: 's1' });
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  await warehouseInventory.saveMultiple(7, 60, [line('OLD')]);
});

test('keeps the old stock until the first batch of the new stock has arrived', async () => {
  answer();
  await expect(locationInventory.downloadInventory(60)).rejects.toThrow();
  expect(await stored()).toEqual(['OLD']);
  answer([line('A')], [line('B')]);
  await expect(locationInventory.downloadInventory(60)).rejects.toThrow();
  expect(await stored()).toEqual(['A', 'B']);
});

test('if the user stops a refresh, keeps the batches that have arrived, and returns the date of the stock', async () => {
  const request = answer([line('A')], [line('B')]);
  const refresh = locationInventory.downloadInventory(60);
  locationInventory.cancelDownload();
  expect(await refresh).toMatch(/^\d+\/\d+\/\d\d$/);
  expect(await stored()).toEqual(['A']);
  expect(request).toHaveBeenCalledTimes(1);
  setUp.set({ ...defaultPreferences, appMode: 'offLine' });
  await expect(locationInventory.downloadInventory(60)).rejects.toThrow('1084');
});

test.each([
  [['12 3', '', ''], ['12-34']],
  [['', 'rew 9', ''], ['9-1']],
  [['', '', 'nee'], ['12-34']],
  [['1', 'w 9', ''], []],
])(
  'finds $1 in the stock by catalog number, description and kit: %j',
  async ([cat = '', desc = '', kit = ''], found) => {
    await warehouseInventory.saveMultiple(7, 60, [line('12-34', { kitName: 'Knee' }), line('9-1')]);
    const rows = await locationInventory.getPage(60, cat, desc, kit, 0, 50);
    expect(rows.map(({ catNum }) => catNum)).toEqual(found);
  },
);
