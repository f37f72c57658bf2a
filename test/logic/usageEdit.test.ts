import { beforeEach, expect, test } from 'vitest';
import {
  addUsagesById,
  changeLine,
  getEntries,
  getFreeKitItems,
  insertUsage,
  newPrices,
  removeByIds,
} from '../../src/bl/usage/usage.ts';
import { completeAddItems, placesFor, usageChoices } from '../../src/bl/usage/usageChoices.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { addCase, column, emptyTables, unit } from './caseSample.ts';
import { sampleCase } from './openCaseSample.ts';

const screw = { ...unit, ...newPrices };
const edit = { quantity: 1, inventoryLoc: 5, shipTo: 6, replShipMethod: 31, notes: 'left' };

beforeEach(async () => {
  await emptyTables();
  await addCase(7, 5001);
});

async function onlyLine(openCase = sampleCase()) {
  const lines = await getEntries(openCase);
  expect(lines).toHaveLength(1);
  return lines[0] as (typeof lines)[0];
}

test.each([
  [3, 1, 1],
  [1, 3, 3],
  [2, 2, 2],
  [2, 0, 0],
])(
  'changes the quantity of a line from %i to %i, and stores the edited values in %i unit(s)',
  async (before, quantity, after) => {
    const openCase = sampleCase();
    await insertUsage(openCase, ...Array(before).fill(screw));
    await changeLine(openCase, await onlyLine(), { ...edit, quantity });
    const values =
      "inventoryLoc || '/' || externalInventoryLoc || '/' || shipTo || '/' || replShipMethod || '/' || notes";
    expect(await column(`SELECT ${values} FROM usage`)).toEqual(Array(after).fill('5/5/6/31/left'));
  },
);

const addKit = async () => {
  await executeNonQuery(
    'customer',
    `INSERT INTO assignedKits (userId, caseId, id, name) VALUES (7, 5001, 80, 'K')`,
  );
  await executeNonQuery(
    'customer',
    `INSERT INTO kitItems (userId, id, kitId, catNum, lotCode) VALUES (7, 90, 80, 'AB-1', 'L1'), (7, 91, 80, 'AB-1', 'L1')`,
  );
};

test('does not offer a kit item that was scanned before the kit was assigned', async () => {
  const openCase = sampleCase();
  await insertUsage(openCase, screw);
  await addKit();
  expect(await getFreeKitItems(openCase, [{ id: 90 }, { id: 91 }])).toEqual([{ id: 91 }]);
});

test('gives each unit another kit item, or none if the kits contain fewer items', async () => {
  await addKit();
  const openCase = sampleCase();
  await insertUsage(openCase, screw);
  await changeLine(openCase, await onlyLine(), { ...edit, quantity: 3 });
  const links = () => column('SELECT kitItemId FROM usage ORDER BY id');
  expect(await links()).toEqual([90, 91, '']);
  const [first] = await column('SELECT id FROM usage ORDER BY id');
  await removeByIds(openCase, Number(first));
  expect(await links()).toEqual([91, 90]);

  // The server may send units without a kit item.
  await executeNonQuery('customer', 'DELETE FROM usage WHERE kitItemId = 90');
  await executeNonQuery('customer', 'UPDATE usage SET kitItemId = NULL');
  await addUsagesById(openCase, Number((await onlyLine()).id));
  expect(await links()).toEqual([null, 90]);
});

test('does not change any unit of a line if one of them cannot be stored', async () => {
  const openCase = sampleCase();
  await insertUsage(openCase, screw, screw);
  const line = await onlyLine();
  await executeNonQuery(
    'customer',
    "CREATE TRIGGER full BEFORE UPDATE ON usage BEGIN SELECT RAISE(ABORT, 'full'); END",
  );
  await expect(changeLine(openCase, line, edit)).rejects.toThrow('full');
  await executeNonQuery('customer', 'DROP TRIGGER full');
  expect(await onlyLine()).toMatchObject({ quantity: 2, notes: '' });
});

const agreed = { unitListPrice: '20.00', unitActualPrice: '18.50', priceException: 4 };
const capped = { ...agreed, priceException: 48_300_033 };

test.each([
  ['a scanned unit', screw, ['0.00/']],
  ['a unit from the server without a kit item', { ...screw, kitItemId: 0, priceException: 0 }, ['0.00/0']],
  ['a unit with an agreed price', { ...screw, ...agreed }, ['18.50/4']],
  ['a unit with a tag and an agreed price', { ...screw, ...agreed, rfid: '900' }, ['18.50/4', '18.50/4']],
  ['a unit with a capped price', { ...screw, ...capped }, ['0.00/', '18.50/48300033']],
])('adds one more unit with the right price, reason and line: %s', async (_, first, lines) => {
  const openCase = sampleCase();
  const priced = async () =>
    (await getEntries(openCase)).map((one) => `${one.unitActualPrice}/${one.priceException}`);
  await insertUsage(openCase, first);
  const [line] = await getEntries(openCase);
  await addUsagesById(openCase, Number(line?.id));
  expect(await priced()).toEqual(lines);

  await executeNonQuery('customer', 'DELETE FROM usage');
  await insertUsage(openCase, first);
  await changeLine(openCase, await onlyLine(), { ...edit, quantity: 2 });
  expect(await priced()).toEqual(lines);
});

const place = (id: number, name: string, salesRepId: number) =>
  executeNonQuery(
    'customer',
    `INSERT INTO addresses (userId, id, name, replTo, shipTo, branchId, salesRepId) VALUES (7, ?, ?, 1, 1, 1, ?)`,
    [id, name, salesRepId],
  );

test.each([
  ['the blank address for a case that is not reconciled', 1, true, [39, 39]],
  ['no address for a case that is not reconciled if there is no blank address', 1, false, [0, 0]],
  ["the hospital's own addresses for a reconciled case", 7, true, [40, 41]],
  ["the hospital's own addresses for a reconciled case if there is no blank address", 7, false, [40, 41]],
])('suggests %s', async (_, caseStatusID, hasBlank, ids) => {
  if (hasBlank) await place(39, 'Not Specified', 0);
  await place(40, 'Store', 7);
  await place(41, 'Theatre', 7);
  await executeNonQuery(
    'customer',
    `INSERT INTO hospitals (userId, id, name, replAddresses, shipAddresses, branchId, branchName)
     VALUES (7, 3, 'N', '39,40', '39,41', 1, 'L')`,
  );
  const openCase = sampleCase({ caseStatusID });
  await completeAddItems(openCase);
  const { replenishTo, shipTo } = usageChoices(openCase).addItems;
  expect([replenishTo.id, shipTo.id]).toEqual(ids);
  expect((await placesFor(openCase, 'select_from_catalog')).shipTo?.id).toBe(hasBlank ? 41 : undefined);
});
