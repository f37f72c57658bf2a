import { beforeEach, expect, test, vi } from 'vitest';
import { createBranchSettings } from '../../devserver/data/branches.ts';
import { chooseHospital, chooseProcedure, chooseSalesRep } from '../../src/bl/case/caseChoices.ts';
import { packProductSystems } from '../../src/bl/case/caseValues.ts';
import { beginCase, type Model } from '../../src/bl/case/newCase.ts';
import { currentCase, type OpenCase, sameChoices } from '../../src/bl/case/openCase.ts';
import { pickLists } from '../../src/bl/lists/pickLists.ts';
import { physician, procedure } from '../../src/bl/lists/referenceLookUps.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import type { Hospital } from '../../src/database/lists/hospitals.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { settings } from '../../src/database/settings/settings.ts';
import { emptyTables } from './caseSample.ts';
import { sampleCase } from './openCaseSample.ts';

beforeEach(async () => {
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7, sessionId: 'S7' });
  pickLists.salesReps = [{ id: 7, name: 'Maya' }];
});

async function begun(type: 'loaner' | 'consignment', model?: Model): Promise<OpenCase> {
  await beginCase(type, 'list', model);
  const openCase = currentCase.get();
  if (!openCase) throw new Error('No case is open.');
  return openCase;
}

const system = { id: '14', name: 'K2', categoryId: '9', categoryName: 'Knees', quantity: 2 };
const item = {
  caseId: 5001,
  inventoryItemId: 3,
  catNum: 'AB',
  qty: 1,
  description: '',
  businessUnitId: null,
};

const like = () =>
  sampleCase(
    {
      salesRep: { id: 8, name: 'Bart' },
      productSystems: [system],
      requestedItems: [item],
      preference: { id: '901', name: 'Usual' },
      coverageRep: { id: 4, name: 'Ruth' },
      notes: 'Left side',
      po: 'A1',
    },
    {
      branch: { id: 5, name: 'Lakeshore' },
      isMobileAvailabilityCheckAllowed: true,
      assignedProdSystems: '14||K||9||2',
    },
  );

test('begins an empty case for the signed-in user, without any value of the case before', async () => {
  currentCase.set(like());
  const { id, record, branch, assignedProdSystems } = await begun('loaner');
  expect([id, branch.id, assignedProdSystems]).toEqual([0, '', '']);
  expect(record).toMatchObject({
    caseStatusID: 1,
    salesRep: { id: 7, name: 'Maya' },
    coverageRep: { id: -1, name: '' },
    hospital: { id: '' },
    surgeryDate: '',
    productSystems: [],
    notes: '',
  });
});

test('takes the hospital, the physician and the procedure into the next case, but not the systems', async () => {
  const { record, branch, isMobileAvailabilityCheckAllowed } = await begun('loaner', {
    like: like(),
    isCopy: false,
  });
  expect([branch.id, isMobileAvailabilityCheckAllowed]).toEqual([5, true]);
  expect(record).toMatchObject({
    salesRep: { id: 7 },
    hospital: { id: 3 },
    physician: { id: 4 },
    procedure: { id: 5 },
    surgeryDate: '',
    productSystems: [],
  });
});

test('copies a case with its time, representative and systems, but copies no systems into a consignment case', async () => {
  const loaner = await begun('loaner', { like: like(), isCopy: true });
  expect(loaner.record).toMatchObject({
    caseStatusID: 1,
    surgeryDate: '2030-03-05',
    surgeryTime: '08:00',
    salesRep: { id: 8 },
    coverageRep: { id: -1 },
    productSystems: [system],
    requestedItems: [item],
    preference: { id: '901' },
    notes: '',
    po: '',
  });
  const consignment = await begun('consignment', { like: like(), isCopy: true });
  expect(consignment.record).toMatchObject({
    caseStatusID: 7,
    salesRep: { id: 8 },
    procedure: { id: 5 },
    productSystems: [],
    requestedItems: [],
  });
  expect(packProductSystems(consignment)).toBe('');
});

test.each([
  ['none, because they were removed before', { productSystems: [] }, ''],
  ['those of the copied case', {}, '14||K||9||2'],
])('a copy requests exactly the systems that its page shows: %s', async (_, changes, sent) => {
  const { record, ...rest } = like();
  const copy = await begun('loaner', { like: { ...rest, record: { ...record, ...changes } }, isCopy: true });
  expect(packProductSystems(copy)).toBe(sent);
});

const hospital = (branchId: number): Hospital => ({
  id: 33,
  name: 'Harbour',
  branchId,
  branchName: `Branch ${branchId}`,
  currencyCode: 'EUR',
  warehouseId: null,
  billToNumber: null,
  replAddresses: null,
  shipAddresses: null,
});

test('clears the people, procedure and systems only if the new hospital belongs to another branch', async () => {
  await settings.saveMultiple(7, createBranchSettings());
  const openCase = like();
  await chooseHospital(openCase, hospital(5));
  expect(openCase.currency?.isoCode).toBe('EUR');
  expect(openCase.record).toMatchObject({
    hospital: { id: 33 },
    physician: { id: 4 },
    productSystems: [system],
  });
  expect(openCase.isUnsaved).toBe(true);

  currentCase.set(openCase);
  const told = vi.spyOn(onScreen.notice, 'raise');
  await chooseHospital(openCase, hospital(22));
  const text = expect.stringContaining('Ruth');
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ text }));
  expect([openCase.branch.name, openCase.settings.isoDateTimeFormat]).toEqual(['Branch 22', 4]);
  expect(openCase.record).toMatchObject({
    salesRep: { id: 8 },
    hospital: { id: 33 },
    physician: { id: '' },
    procedure: { id: '' },
    coverageRep: { id: '' },
    preference: { id: '' },
    productSystems: [],
    requestedItems: [item],
  });
});

test('clears all requested systems and items, even hidden ones, only if the procedure changes', async () => {
  const openCase = like();
  const choice = {
    id: 5,
    name: 'Total Knee',
    productSystemCategoryIds: [9],
    isMobileAvailabilityCheckAllowed: false,
  };
  await chooseProcedure(openCase, choice);
  expect([openCase.isUnsaved, openCase.record.productSystems]).toEqual([false, [system]]);
  await chooseProcedure(openCase, { ...choice, id: 6, productSystemCategoryIds: [8] });
  expect(openCase.record).toMatchObject({ productSystems: [], requestedItems: [] });
  expect(openCase.isMobileAvailabilityCheckAllowed).toBe(false);

  const hidden = sampleCase({}, { assignedProdSystems: '14||K||9||2' });
  expect(packProductSystems(hidden)).toBe('14||K||9||2');
  await chooseProcedure(hidden, { ...choice, id: 6 });
  expect(packProductSystems(hidden)).toBe('');
});

test('clears the hospital and the procedure only if the representative changes', async () => {
  const openCase = like();
  const { record } = openCase;
  await chooseSalesRep(openCase, { id: '8', name: 'Bart' });
  expect(openCase.record).toBe(record);
  await chooseSalesRep(openCase, { id: 7, name: 'Maya' });
  expect(openCase.record).toMatchObject({ salesRep: { id: 7 }, hospital: { id: '' }, procedure: { id: '' } });
});

test('sameChoices reports true until the user changes a choice or closes the case', async () => {
  const openCase = like();
  currentCase.set(openCase);
  const isSame = sameChoices(openCase);
  expect(isSame()).toBe(true);
  await chooseSalesRep(openCase, { id: 7, name: 'Maya' });
  expect(isSame()).toBe(false);
  const isStillOpen = sameChoices(openCase);
  currentCase.close();
  expect(isStillOpen()).toBe(false);
});

test("finds a representative's physicians by branch, and each procedure once with all categories", async () => {
  await executeNonQuery(
    'customer',
    `INSERT INTO salesReps (userId, salesRepID, originalSalesRepID, salesRepName, warehouseId, branchId,
       hospitalIds, physicianIds, procedureIds)
     VALUES (7, 7, 1, 'Maya', 1, 1, '3', '4,5', '50,51,52')`,
  );
  await executeNonQuery(
    'customer',
    `INSERT INTO physicians (userId, fullName, id, crossPhysicianId, branchId)
     VALUES (7, 'Zuberi', 4, '', 0), (7, 'Amara', 5, '', 7), (7, 'Other', 6, '', 0)`,
  );
  await executeNonQuery(
    'customer',
    `INSERT INTO procedures (userId, active, id, name, productSystemCategoryIDs, branchId, isMobileAvailabilityCheckAllowed)
     VALUES (7, 1, 50, 'beta', '3', 1, '0'), (7, 1, 50, 'beta', '5,7', 1, '1'), (7, 1, 51, 'Alpha', '3', 1, NULL),
       (7, 0, 52, 'Gone', '3', 1, '1')`,
  );
  const names = async (branchId: number) =>
    (await physician.selectPhysicianBySalesRepAndBranchId(7, branchId)).map(({ fullName }) => fullName);
  expect([await names(1), await names(7)]).toEqual([['Zuberi'], ['Amara', 'Zuberi']]);
  expect(await procedure.selectProcedureBySalesRepAndBranchId(7, 1)).toEqual([
    { id: 51, name: 'Alpha', productSystemCategoryIds: [3], isMobileAvailabilityCheckAllowed: true },
    { id: 50, name: 'beta', productSystemCategoryIds: [3, 5, 7], isMobileAvailabilityCheckAllowed: false },
  ]);
  expect(await physician.selectPhysicianBySalesRepAndBranchId(99, 1)).toEqual([]);
});
