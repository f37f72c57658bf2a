import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { OpenCase } from '../../src/bl/case/openCase.ts';
import { warehouses as stockLocations } from '../../src/bl/lists/warehouses.ts';
import { activateBundle } from '../../src/core/labels.ts';
import { executeNonQuery, executeReader, executeTransaction } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { type AddressRecord, addresses } from '../../src/database/lists/addresses.ts';
import { caseStatusCodes } from '../../src/database/lists/caseStatusCodes.ts';
import { coverageReps } from '../../src/database/lists/coverageReps.ts';
import { type Hospital, hospitals } from '../../src/database/lists/hospitals.ts';
import { physicians } from '../../src/database/lists/physicians.ts';
import { type PreferenceCard, physiciansPreference } from '../../src/database/lists/physiciansPreference.ts';
import { priceExceptionCodes } from '../../src/database/lists/priceExceptionCodes.ts';
import { type ProcedureRecord, procedures } from '../../src/database/lists/procedures.ts';
import { prodSystemCats } from '../../src/database/lists/prodSystemCats.ts';
import { productSystems } from '../../src/database/lists/productSystems.ts';
import { replenShippingMethods } from '../../src/database/lists/replenShippingMethods.ts';
import { type SalesRepRecord, salesReps } from '../../src/database/lists/salesReps.ts';
import { type WarehouseRecord, warehouses } from '../../src/database/lists/warehouses.ts';
import { customerTableNames } from '../../src/database/schema/tables.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';

const ids = async (rows: Promise<readonly { readonly id: number }[]>) => (await rows).map(({ id }) => id);

beforeAll(() => {
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  return createCustomer('north');
});

beforeEach(() =>
  executeTransaction(
    'customer',
    customerTableNames.map((table) => ({ sql: `DELETE FROM ${table}` })),
  ),
);

const rep = (salesRepID: number, branchId: number, more: Partial<SalesRepRecord> = {}): SalesRepRecord => ({
  salesRepID,
  originalSalesRepID: salesRepID + 500,
  salesRepName: `Rep ${salesRepID}`,
  warehouseId: 1,
  branchId,
  ...more,
});

test("reads a representative's links in the first branch, and ignores the lists of other users", async () => {
  await salesReps.saveMultiple(8, [rep(7, 3, { hospitalIds: [50], originalSalesRepID: 900 }), rep(99, 4)]);
  await salesReps.saveMultiple(7, [
    rep(7, 9, { hospitalIds: [1], prodedureIds: [5] }),
    rep(7, 4, { hospitalIds: [3, 12], prodedureIds: [], physicianIds: [2] }),
    rep(6, 4, { hospitalIds: [40] }),
  ]);
  expect(await salesReps.selectHospitalIdsBYSalesRepId('7')).toBe('3,12');
  expect(await salesReps.selectProcedureBySalesRepId(7)).toBe('');
  expect(await salesReps.selectHospitalIdsBYSalesRepId(99)).toBe('');
  expect(await salesReps.selectOriginalSalesRepId(7)).toBe(507);
  await expect(salesReps.selectOriginalSalesRepId(99)).rejects.toThrow('99');
  const ofBranch = await salesReps.selectSalesRepByUserIdAndBranchId(7, 4);
  expect({ ...ofBranch, hospitalIds: ofBranch.hospitalIds?.split(',').sort() }).toEqual({
    hospitalIds: ['12', '3', '40'],
    physicianIds: '2',
    procedureIds: '',
    productSystemIds: null,
  });
  expect((await salesReps.selectSalesRepByUserIdAndBranchId(7, 5)).hospitalIds).toBeNull();
  expect(await salesReps.selectSalesRepCaseCreate(7)).toHaveLength(2);
});

test('offers the coverage representatives of the representative and of the whole branch', async () => {
  const person = (coverageRepId: number, salesRepId: number, branchId = 4) => ({
    ...{ coverageRepId, salesRepId, branchId },
    coverageRepName: `Person ${coverageRepId}`,
  });
  await coverageReps.saveMultiple(7, [person(1, 507), person(2, 0), person(3, 508), person(4, 0, 5)]);
  const found = await coverageReps.selectCoverageRepsByUserIdBranchId(4, 7, 507);
  expect(found.map(({ coverageRepId }) => coverageRepId)).toEqual([1, 2]);
  await expect(coverageReps.selectCoverageRepsByUserIdBranchId(6, 7, 507)).rejects.toThrow();
  expect(await coverageReps.selectCoverageRepName(3)).toBe('Person 3');
  await expect(coverageReps.selectCoverageRepName(9)).rejects.toThrow();
});

test('finds physicians by branch or by their number in the registry, and deletes them with the list', async () => {
  const physician = (id: number, branchId: number) => ({
    ...{ id, branchId },
    fullName: `Physician ${id}`,
    crossPhysicianId: '',
  });
  await physicians.saveMultiple(7, [physician(1, 0), physician(2, 5), physician(2, 6), physician(3, 6)]);
  await physicians.saveMultiple(8, [physician(4, 0)]);
  expect(await ids(physicians.selectPhysicianBySalesRepAndBranchId('1,2,4', 6))).toEqual([1, 2]);
  expect(await ids(physicians.selectPhysicianBySalesRepAndBranchId('1,2,4', 7))).toEqual([1]);
  expect(await physicians.selectPhysicianBySalesRepAndBranchId('', 6)).toEqual([]);
  expect(await physicians.count(7)).toBe(3);

  await physicians.save(7, 'New, Ida', '1900000001', '');
  expect(await physicians.selectNewPId(7, '1900000001')).toBe(1_900_000_001);
  expect(await physicians.selectCrossPId(7, 2)).toHaveLength(2);

  await physiciansPreference.saveMultiple(7, [card(1)]);
  await physicians.remove(7);
  expect([await physicians.count(7), await physiciansPreference.count(7)]).toEqual([0, 0]);
  expect(await physicians.count(8)).toBe(1);
});

const card = (physicianPreferenceId: number, more: Partial<PreferenceCard> = {}): PreferenceCard => ({
  fullName: 'Physician 3',
  id: 3,
  crossPhysicianId: 'X3',
  procedureId: 50,
  hospitalId: 20,
  note: 'Note',
  productSystemId: '401||1||301',
  inventoryItems: '10||2',
  branchId: '4',
  preferenceName: `Card ${physicianPreferenceId}`,
  physicianPreferenceId,
  ...more,
});

/** The values of a case to which `card` applies. */
const ofCase = { userId: 7, physicianId: 3, branchId: 4, hospitalId: 20, procedureId: 50 };

test('offers the preference cards for the hospital and branch of a case, sorted by name, unnamed first', async () => {
  await physiciansPreference.saveMultiple(7, [
    card(1, { preferenceName: 'beta' }),
    card(2, { preferenceName: 'Alpha ', hospitalId: '', branchId: '' }),
    card(3, { preferenceName: ' Zulu', hospitalId: 0 }),
    card(4, { preferenceName: '  ' }),
    card(5, { hospitalId: 21 }),
    card(6, { branchId: '5' }),
    card(7, { procedureId: 51 }),
  ]);
  const names = await physiciansPreference.selectPreferenceName('3', 4, 7, '20', '50');
  expect(names.map(({ preferenceName }) => preferenceName)).toEqual(['Unnamed', 'Zulu', 'Alpha', 'beta']);
  expect(await physiciansPreference.selectPreferenceName(3, '4', '7', 20, 50)).toEqual(names);
  for (const { physicianPreferenceId } of names) {
    const choice = { ...ofCase, physicianPreferenceId };
    expect(await physiciansPreference.selectInvItems(choice)).toBe('10||2');
  }
  const ofOtherHospital = { ...ofCase, physicianPreferenceId: 5 };
  expect(await physiciansPreference.selectInvItems(ofOtherHospital)).toBe('');
  expect(await physiciansPreference.selectPreferenceProductSystem(ofOtherHospital)).toBeUndefined();
});

test('finds the usual preference card of a physician for each procedure, branch and hospital', async () => {
  await physiciansPreference.replaceAll(7, [
    card(0, { hospitalId: 0, productSystemId: 'knee' }),
    card(0, { productSystemId: 'knee, hospital 20', preferenceName: 'Here' }),
    card(0, { hospitalId: 0, branchId: '5', productSystemId: 'knee, branch 5' }),
    card(0, { hospitalId: 0, procedureId: 51, productSystemId: 'hip' }),
  ]);
  const read = async (branchId: number, procedureId: number, hospitalId: number) => {
    const choice = { ...ofCase, branchId, procedureId, hospitalId, physicianPreferenceId: 0 };
    return (await physiciansPreference.selectPreferenceProductSystem(choice))?.productSystemId;
  };
  expect([
    await read(4, 50, 21),
    await read(4, 50, 20),
    await read(5, 50, 21),
    await read(4, 51, 21),
  ]).toEqual(['knee', 'knee, hospital 20', 'knee, branch 5', 'hip']);
  const offered = await physiciansPreference.selectPreferenceName(3, 4, 7, 20, 50);
  expect(offered).toEqual([{ physicianPreferenceId: 0, preferenceName: 'Here' }]);
});

test('adds a preference card only once for each physician, and updates it for all physicians', async () => {
  await physiciansPreference.savePhysician(7, card(9));
  await expect(physiciansPreference.savePhysician(7, card(9))).rejects.toThrow();
  await physiciansPreference.savePhysician(7, card(9, { id: 4 }));
  expect(await physiciansPreference.selectCountorUpdate(7, '9')).toBe(1);
  expect(await physiciansPreference.selectCountorUpdate(8, 9)).toBe(0);
  await physiciansPreference.updatePreferenceName(7, card(9, { note: 'Changed' }));
  for (const physicianId of [3, 4]) {
    const choice = { ...ofCase, physicianId, physicianPreferenceId: 9 };
    const found = await physiciansPreference.selectPreferenceProductSystem(choice);
    expect(found).toMatchObject({ note: 'Changed', productSystemId: '401||1||301' });
  }
});

test('finds the categories of a procedure, and the product systems of a category', async () => {
  const procedure = (id: number, name: string, category: number, active = 1): ProcedureRecord => ({
    ...{ id, name, active },
    productSystemCategoryIDs: category,
    branchId: 4,
    salesRepId: null,
    isMobileAvailabilityCheckAllowed: null,
  });
  await procedures.saveMultiple(7, [
    procedure(1, 'Beta', 31),
    procedure(2, 'alpha', 31),
    procedure(2, 'alpha', 32),
    procedure(3, 'Gamma', 33, 0),
  ]);
  const chosen = await procedures.selectByProcIDAndBranchId('1,2,3', 4, 7);
  expect(chosen.map(({ id, productSystemCategoryIDs }) => [id, productSystemCategoryIDs])).toEqual([
    [2, 31],
    [2, 32],
    [1, 31],
  ]);

  const category = (id: number, sequence: number, productSystemIDs: number[], branchId = 4) => ({
    ...{ id, sequence, productSystemIDs, branchId },
    name: `Category ${id}`,
  });
  const categories = [category(33, 2, []), category(32, 10, [12, 34]), category(31, 1, [112, 340])];
  await prodSystemCats.saveMultiple(7, [...categories, ...categories, category(31, 1, [112, 340], 5)]);
  expect(await ids(prodSystemCats.selectByProcedureCategory(7, 4, '33,32,31'))).toEqual([31, 32, 33]);
  expect(await ids(prodSystemCats.selectByProcedureCategory(7, 4, '33,31'))).toEqual([31, 33]);
  const holding = (system: number | string) =>
    ids(prodSystemCats.selectByProcedureCategoryByProductSystemsAndProcedure(7, 4, 2, system));
  expect(await Promise.all([12, '34', 1, 3, 123].map(holding))).toEqual([[32], [32], [], [], []]);

  const system = (id: number, branchId: number) => ({
    id,
    branchId,
    name: `System ${id}`,
    description: null,
  });
  await productSystems.saveMultiple(7, [system(12, 4), system(12, 5), system(34, 5), system(1, 4)]);
  const [found] = await prodSystemCats.selectByProcedureCategory(7, 4, 32);
  expect(await ids(productSystems.selectByProducts(7, found?.productSystemIDs))).toEqual([12, 34]);
  expect(await ids(productSystems.selectByProductsByBranchId(7, found?.productSystemIDs, 4))).toEqual([12]);
  expect(await productSystems.selectByProductsByBranchId(7, found?.productSystemIDs, '')).toEqual([]);
});

const address = (id: number, salesRepId = 0, more: Partial<AddressRecord> = {}): AddressRecord => ({
  ...{ id, salesRepId },
  name: `Address ${id}`,
  replName: null,
  shipName: null,
  replTo: 1,
  shipTo: 1,
  branchId: 4,
  ...more,
});

const warehouse = (id: number, more: Partial<WarehouseRecord> = {}): WarehouseRecord => ({
  id,
  name: `Warehouse ${id}`,
  subInventoryLocationNum: null,
  replAddresses: '12',
  shipAddresses: '7',
  includeInAudit: 1,
  warehouseTypeId: 2,
  branchId: 4,
  branchName: 'North',
  salesRepId: 507,
  ...more,
});

test('finds the addresses of a representative, a hospital and a warehouse', async () => {
  await addresses.saveMultiple(7, [
    address(3, 507),
    address(12),
    address(112, 508),
    address(7, 507, { replTo: 0 }),
    address(13, 0, { branchId: 5 }),
  ]);
  expect(await ids(addresses.selectReplenishToByBranchIdBySalesRepId(7, 4, 507))).toEqual([3, 12]);
  expect(await ids(addresses.selectShipToByBranchIdBySalesRep(7, '4', '507'))).toEqual([3, 12, 7]);
  expect((await addresses.selectBlankAddressByUserIdBranchId(7, 4))?.id).toBe(12);
  expect(await addresses.selectBlankAddressByUserIdBranchId(7, 6)).toBeUndefined();

  const hospital = { id: 20, name: 'H', branchId: 4, branchName: 'North' } as Hospital;
  await hospitals.saveMultiple(7, [
    { ...hospital, replAddresses: [7, 12], shipAddresses: 112 },
    { ...hospital, id: 21, replAddresses: [112, 3] },
  ]);
  expect(await ids(addresses.selectHospitalReplenishTo(7, 20))).toEqual([12]);
  expect(await ids(addresses.selectHospitalReplenishTo(7, 20, '12'))).toEqual([]);
  expect(await ids(addresses.selectHospitalShipTo(7, 20))).toEqual([112]);
  await warehouses.saveMultiple(7, [warehouse(1)]);
  expect(await ids(addresses.selectWarehouseReplenishTo(7, 1))).toEqual([12]);
  expect(await ids(addresses.selectWarehouseShipTo(7, 1))).toEqual([7]);
});

test('finds stock locations by representative, and by a pair of addresses', async () => {
  await warehouses.saveMultiple(7, [
    warehouse(1, { name: 'b' }),
    warehouse(2, { name: 'a', replAddresses: 12, shipAddresses: 8 }),
    warehouse(3, { name: 'c', warehouseTypeId: 3, salesRepId: 508 }),
    warehouse(3, { name: 'c', warehouseTypeId: 3, salesRepId: 509 }),
    warehouse(4, { warehouseTypeId: 1, replAddresses: '1,2' }),
  ]);
  await salesReps.saveMultiple(7, [rep(7, 4)]);
  const caseOf = (salesRepId: number) =>
    ({ branch: { id: 4 }, record: { salesRep: { id: salesRepId } } }) as OpenCase;
  expect(await ids(stockLocations.getAllByBranchId(caseOf(7)))).toEqual([2, 1]);
  expect(await stockLocations.getAllByBranchId(caseOf(99))).toEqual([]);
  expect((await warehouses.selectByAddresses(7, 12, '8'))?.id).toBe(2);
  expect(await warehouses.selectByAddresses(7, 1, 7)).toBeUndefined();
  await warehouses.saveInventoryDate(7, 1, '3/4/25');
  const [, first] = await warehouses.selectByBranchIdSalesRepId(7, 4, 507);
  expect(first?.inventoryDate).toBe('3/4/25');
});

test('selects the first active default method for replenishments', async () => {
  const method = (id: number, active: unknown, isDefault: unknown) => ({ id, active, default: isDefault });
  await replenShippingMethods.saveMultiple(7, [method(3, true, false), method(1, false, true)]);
  expect(await replenShippingMethods.selectDefault(7)).toBeUndefined();
  await replenShippingMethods.saveMultiple(7, [
    method(5, true, true),
    method(4, 1, true),
    method(6, 'true', true),
  ]);
  expect((await replenShippingMethods.selectDefault(7))?.id).toBe(4);
  expect(await ids(replenShippingMethods.selectAll(7))).toEqual([3, 4, 5]);
  expect(await replenShippingMethods.selectById(7, '1')).toMatchObject({ active: 0, isDefault: 1 });
  expect(await replenShippingMethods.selectById(7, 'none')).toBeUndefined();
});

test('adds the code 0 to every list of price codes', async () => {
  activateBundle('txt_not_applicable=Not Applicable');
  const code = (id: number, name: string, type: string, businessUnitId: number | null = null) => ({
    ...{ id, name, type, businessUnitId },
    branchId: 4,
  });
  const codes = [
    code(1, 'Zero', '0'),
    code(2, 'late', '0', 83),
    code(3, 'Other', '0', 9),
    code(4, 'No', '1'),
  ];
  const codeIds = () =>
    ids(executeReader('customer', 'SELECT id FROM priceExceptionCodes WHERE userId = 7 ORDER BY id'));
  await priceExceptionCodes.replaceAll(7, codes);
  await priceExceptionCodes.replaceAll(7, codes);
  expect(await priceExceptionCodes.count(7)).toBe(4);
  expect(await codeIds()).toEqual([0, 1, 2, 3, 4]);
  await priceExceptionCodes.replaceAll(7, []);
  expect(await codeIds()).toEqual([0]);
});

test('keeps a list that cannot be replaced, and reports the error number of this list', async () => {
  const code = { id: 1, name: 'New', label_key: 'lbl.new' };
  await caseStatusCodes.saveMultiple(7, [code]);
  const refuse = `
    CREATE TEMP TRIGGER refuse BEFORE DELETE ON caseStatusCodes BEGIN SELECT RAISE(ABORT, 'refused'); END`;
  await executeNonQuery('customer', refuse);
  await expect(caseStatusCodes.replaceAll(7, [])).rejects.toMatchObject({ number: 1096 });
  await executeNonQuery('customer', 'DROP TRIGGER refuse');
  expect(await caseStatusCodes.select(7)).toEqual([{ ...code, userId: 7 }]);
});
