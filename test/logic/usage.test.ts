import { beforeEach, expect, test } from 'vitest';
import { executeNonQuery } from '../../src/database/commands.ts';
import { unchangedUsage } from '../../src/database/usage/unchangedUsage.ts';
import { usage } from '../../src/database/usage/usage.ts';
import { addUnit, column, emptyTables, unit } from './caseSample.ts';

beforeEach(emptyTables);

test('returns equal units as one line, even if their letter case differs', async () => {
  await executeNonQuery(
    'customer',
    `INSERT INTO addresses (userId, id, name, shipTo, branchId, salesRepId)
     VALUES (7, 1, 'Shelf', 1, 1, 0), (7, 2, 'Dock', 1, 1, 0)`,
  );
  const ids = [await addUnit(), await addUnit({ catalog: 'ab-1' }), await addUnit()];
  const tagged = await addUnit({ rfid: '900' });
  const priced = await addUnit({ unitActualPrice: '0', committedToServer: 1 });
  await addUnit({ userId: 8 });
  const lines = await usage.selectGroup(7, 5001);
  expect(lines.map(({ id, quantity }) => [id, quantity])).toEqual([
    [String(priced), 1],
    [String(tagged), 1],
    [ids.join(','), 3],
  ]);
  expect(lines[2]).toMatchObject({ inventoryLocation: 'Shelf', shipToLocation: 'Dock', unitListPrice: 12.5 });
  expect(await usage.getNotCommittedCountByUserIdCaseId(7, 5001)).toBe(4);
  expect(await usage.selectGroupSync(7, 5001)).toHaveLength(5);
  expect(await usage.count(7, 5001)).toBe(5);
  expect(await usage.count(7, 5002)).toBeNull();
});

test('changes and deletes only the given units, and never uses the id of a row again', async () => {
  const ids = [await addUnit(), await addUnit(), await addUnit({ kitItemId: 4 })];
  await usage.updateUsage({ ...unit, inventoryLoc: 9, kitItemId: '' }, ids.slice(0, 2).join(','));
  await usage.updateUsage({ ...unit, inventoryLoc: 9, kitItemId: 4 }, ids.slice(2));
  expect(await column('SELECT externalInventoryLoc FROM usage ORDER BY id')).toEqual([9, 9, 0]);
  await usage.updateInvalidCatalogFlag(7, 5001, ['ab-1', "x' OR 1"]);
  expect(await usage.selectUsagesById(ids[0] as number)).toMatchObject([{ isInValid: 1 }]);
  await usage.removeByIds(ids);
  expect(await addUnit()).toBe((ids[2] as number) + 1);
});

test("stores the server's ids of the units, and adds a missing currency and a missing tag", async () => {
  const line = { ...unit, id: 77, priceException: 0, currencyCode: null, rfid: null };
  await usage.saveMultiple(7, 5001, [line], 1);
  expect(await usage.selectUsagesByCaseId(7, 5001)).toMatchObject([
    { usageItemId: 77, committedToServer: 1, currencyCode: 'USD', rfid: '' },
  ]);
});

test('restores the usage if the user leaves a case without saving, or changes nothing if this fails', async () => {
  await addUnit({ unitActualPrice: '12.50', committedToServer: 1 });
  const changed = await addUnit({ unitActualPrice: '12' });
  await addUnit({ userId: 8 });
  await unchangedUsage.renew(7, 5001);
  await usage.removeByIds(changed - 1);
  await usage.updateUsage({ ...unit, notes: 'edited' }, changed);
  const added = await addUnit();
  const leave = () => unchangedUsage.restore(7, 5001);
  const rows = () => column('SELECT unitActualPrice || notes FROM usage WHERE userId = 7 ORDER BY id');

  await executeNonQuery(
    'customer',
    "CREATE TRIGGER full BEFORE INSERT ON usage BEGIN SELECT RAISE(ABORT, 'full'); END",
  );
  await expect(leave()).rejects.toThrow('full');
  expect(await usage.selectUsagesById(added)).toHaveLength(1);
  await executeNonQuery('customer', 'DROP TRIGGER full');
  await leave();
  expect(await rows()).toEqual(['12.50', '12']);
  expect(await usage.count(8, 5001)).toBe(1);
});
