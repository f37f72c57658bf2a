/*
 * Checks that the reference lists reach the device completely and survive failed downloads. Each
 * test tells the development server how to answer a service, runs a download, and then checks the
 * stored rows, the error number or the requests that the server has recorded. The server is reset
 * before each test, but the device's database is not, so rows stay from one test to the next.
 * Other user ids therefore stand for users with separate lists. The last two tests run the refresh
 * that combines several of these downloads.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { executeReader } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { caseCancelCodes } from '../../src/database/lists/caseCancelCodes.ts';
import { hospitals } from '../../src/database/lists/hospitals.ts';
import { loanerBankShippingMethods } from '../../src/database/lists/loanerBankShippingMethods.ts';
import { physicians } from '../../src/database/lists/physicians.ts';
import { procedures } from '../../src/database/lists/procedures.ts';
import { productSystems } from '../../src/database/lists/productSystems.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { referenceDownloads } from '../../src/synchronization/lists/referenceDownloads.ts';
import { getSalesRepList } from '../../src/synchronization/lists/salesRepRefresh.ts';
import { type Client, openCompany } from './devserverClient.ts';

type ListName = keyof typeof referenceDownloads;

const userId = 1007;
const download = (name: ListName, onUpdate?: () => void) =>
  referenceDownloads[name]('north', userId, 's1', onUpdate);

let company: Client;

beforeAll(async () => {
  company = await openCompany();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId, sessionId: 's1' });
  await createCustomer('north');
});

afterAll(() => company.close());

beforeEach(() => company.dev('reset'));

/**
 * `count`: the name in the server's counts. `store`, `request`: the error numbers for a reply that cannot be stored,
 * and for a failed request.
 */
const lists: [ListName, count: string, service: string, store?: number, request?: number][] = [
  ['getProceduresSalesRep', 'procedures', 'getProceduresSalesRepV4', 1121, 1122],
  ['salesReps', 'salesReps', 'getSalesRepsV4', 1112, 1113],
  ['physicians', 'physicians', 'getPhysiciansNewV4', 1118, 1119],
  ['hospitals', 'hospitals', 'getHospitalsV4', 1115, 1116],
  ['addresses', 'addresses', 'getAddressesV4', 1106, 1107],
  ['productSystems', 'productSystems', 'getProductSystemsV4', 1094, 1095],
  ['prodSystemCats', 'prodSysCats', 'getProdSystemCatsV4', 1091, 1092],
  ['warehouses', 'warehouses', 'getWarehousesV4', 1109, 1110],
  ['caseStatusCodes', 'caseStatuses', 'getCaseStatusCodes', 1097, 1098],
  ['caseShipmentStatusCodes', 'caseShipmentStatuses', 'getCaseShipmentStatusCodes', 1204, 1204],
  ['kitStatusCodes', 'kitStatuses', 'getKitStatusCodes', 1100, 1101],
  ['priceExceptionCodes', 'priceExceptionCodes', 'getPriceExceptionCodesV4', 1103, 1104],
  ['businessSettings', 'businessSettings', 'getBusinessSettingsV4'],
  ['coverageReps', 'coverageReps', 'getCoverageRepsV4', 2058, 2058],
  ['replenShippingMethods', 'replShipMethods', 'getAllReplenishmentShippingMethodCodesV4', 1133, 1134],
  ['shippingMethods', 'shippingMethods', 'getShippingMethodsV4', 1136, 1136],
];

// `businessSettings` has no numbers in the table, so its errors are expected to have an undefined
// number.
test.each(lists)(
  'stores the complete list %s, and keeps it if the next download fails or is for another user',
  async (name, field, service, storeNumber, requestNumber) => {
    const count = vi.fn();
    await download(name, count);
    const counts = await company.call('getDownloadCountsV4', { salesRepId: '0' });
    // `lastCall` holds the arguments of the last call, so the last reported count must equal the
    // number that the server gives for the list.
    expect(count.mock.lastCall).toEqual([counts[field]]);
    const table = name === 'getProceduresSalesRep' ? 'procedures' : name;
    const rows = () => executeReader('customer', `SELECT * FROM ${table} WHERE userId = ?`, [userId]);
    const stored = await rows();
    // Both users share the table. The rows of the first user must stay as they are when the second
    // one downloads.
    await referenceDownloads[name]('north', userId + 1, 's2');

    await company.dev('reply', { service, drop: true });
    await expect(download(name)).rejects.toMatchObject({ name: 'NumberedError', number: requestNumber });
    // This reply arrives but does not fit the list, so it tests the error number for storing. The
    // lost request before it tests the other number.
    await company.dev('reply', { service, body: [{ physicianWS: [{}] }] });
    await expect(download(name)).rejects.toMatchObject({ name: 'NumberedError', number: storeNumber });
    expect(await rows()).toEqual(stored);
  },
);

// These two downloads also ask a second service. A refusal, null or a fault counts as having no
// second list, but a lost request proves nothing about the company.
test('stores a list if the company has no second list, but fails if the server does not answer', async () => {
  const withSecond = [
    ['caseStatusCodes', 'getCaseCancelTypes', 1098],
    ['shippingMethods', 'getLoanerBankShippingMethods', 1136],
  ] as const;
  const none = [
    { status: 403 },
    { status: 500 },
    { body: null },
    { body: { faultstring: 'No loaner bank' } },
  ];
  for (const [name, service, number] of withSecond) {
    // Nothing has been downloaded for this user yet, so a lost second request must fail: the app
    // could not tell that a list is missing.
    const downloadAsNew = () => referenceDownloads[name]('north', userId + 2, 's1');
    await company.dev('reply', { service, drop: true });
    await expect(downloadAsNew()).rejects.toMatchObject({ number });
    for (const reply of none) {
      await company.dev('reply', { service, ...reply });
      await downloadAsNew();
    }
    await download(name);
    // Here the second list is already stored. Even a lost request is accepted then, and the stored
    // entries stay: 23 and 2 in the check below.
    for (const reply of [...none, { drop: true }]) {
      await company.dev('reply', { service, ...reply });
      await download(name);
    }
  }
  const seconds = [caseCancelCodes, loanerBankShippingMethods];
  expect(await Promise.all(seconds.map((table) => table.count(userId)))).toEqual([23, 2]);
  expect(await Promise.all(seconds.map((table) => table.count(userId + 2)))).toEqual([0, 0]);
});

const always = ['getSalesRepsV4', 'getAddressesV4', 'getWarehousesV4'];
const ofProcedures = ['getProceduresSalesRepV4', 'getProdSystemCatsV4'];

// Missing product systems also cause the downloads for the procedures. If both lists are missing,
// the procedures are still downloaded once.
test.each([
  { missing: [], expected: [] },
  { missing: [hospitals], expected: ['getHospitalsV4'] },
  { missing: [physicians], expected: ['getPhysiciansNewV4'] },
  { missing: [procedures], expected: ofProcedures },
  { missing: [productSystems], expected: [...ofProcedures, 'getProductSystemsV4'] },
  { missing: [procedures, productSystems], expected: [...ofProcedures, 'getProductSystemsV4'] },
])(
  'the refresh of the representatives downloads only lists that lack an entry: $expected',
  async ({ missing, expected }) => {
    // Fills all four lists first, so that just the tables removed below are empty.
    for (const name of ['hospitals', 'physicians', 'getProceduresSalesRep', 'productSystems'] as const) {
      await download(name);
    }
    for (const table of missing) await table.remove(userId);
    // Forgets the requests made by the preparation, which would otherwise be counted as part of
    // the refresh.
    await fetch('/dev/requests', { method: 'DELETE' });
    await getSalesRepList();
    const services = (await company.requests()).map(({ service }) => service);
    // The first three requests may come in any order, so both sides are sorted. The order of the
    // later ones is checked as it is.
    expect(services.slice(0, 3).sort()).toEqual([...always].sort());
    expect(services.slice(3)).toEqual(expected);
  },
);

test('keeps the lists if a refresh fails, and reports which list has failed', async () => {
  await download('addresses');
  // A reply of null gives 1113, the number of a failed request, not 1112 for storing. The order is
  // used up by the first refresh, so the second one gets as far as the error of the addresses,
  // 1107.
  await company.dev('reply', { service: 'getSalesRepsV4', body: null });
  await expect(getSalesRepList()).rejects.toMatchObject({ number: 1113 });
  await company.dev('reply', { service: 'getAddressesV4', drop: true });
  await expect(getSalesRepList()).rejects.toMatchObject({ number: 1107 });
  expect(await executeReader('customer', 'SELECT 1 FROM addresses LIMIT 1')).toHaveLength(1);
});
