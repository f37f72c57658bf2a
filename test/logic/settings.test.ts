/*
 * Checks how settings, companies and other lists get from the server into the customer's database,
 * and how the app reads them back. The tests run against a development server and a real database,
 * for user 7 of customer north. The session and the login record are written once and shared by
 * the tests, while the server and four tables are reset before each test. Downloads store rows
 * first, and setAppSettings then puts the stored values in force, so a test that reads app has to
 * keep this order.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { selectOrderingCompanies } from '../../src/bl/case/purchaseOrders.ts';
import { app } from '../../src/bl/settings/app.ts';
import { branchSettings, setAppSettings } from '../../src/bl/settings/appSettings.ts';
import { customerSettings } from '../../src/bl/settings/customerSettings.ts';
import { settings as settingsLogic } from '../../src/bl/settings/settings.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { businessSettings, type Company } from '../../src/database/lists/businessSettings.ts';
import { hospitals } from '../../src/database/lists/hospitals.ts';
import { manufRevisedChoises } from '../../src/database/lists/manufRevisedChoises.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { type LoginRecord, login } from '../../src/database/session/login.ts';
import { settings } from '../../src/database/settings/settings.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { listDownload } from '../../src/synchronization/download.ts';
import { settingsDownloads } from '../../src/synchronization/settings/settingsDownloads.ts';
import { type Client, openCompany } from './devserverClient.ts';
import { sampleCase } from './openCaseSample.ts';

/**
 * Customer, user id and session id, in the order in which the downloads take them. They match the
 * session and the login record that beforeAll saves.
 */
const session = ['north', 7, 's1'] as const;
let company: Client;

/**
 * Builds a branch as the server sends it. The fields in more come last, so they add to the
 * defaults or replace them.
 */
const branch = (branchId: number, more: object = {}) => ({
  branchId,
  inventoryCountPostBatchSize: 50,
  usageSignatureCaptureSalesRep: true,
  usageSignatureCaptureAccountRep: 0,
  showSignaturesOnSOF: 1,
  requireDiscrepancyCodeForPriceOverride: 0,
  ...more,
});

const companyRow = (
  id: number,
  name: string,
  emailId: number | null,
  more: Partial<Company> = {},
): Company => ({
  ...{ id, name, emailId, emailIdValue: emailId ? `${emailId}@x.example` : null, branchId: 1 },
  ...{ manufacturerId: 5, active: 'true', mobileAllowSetToZero: 'false' },
  requireDiscrepancyCodeForPriceOverride: 'false',
  ...more,
});

beforeAll(async () => {
  company = await openCompany();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7, userName: 'rep7' });
  await login.save({
    customer: 'north',
    userId: 7,
    sessionId: 's1',
    parameters: '',
    roles: '1,8',
    caseIdentifierEnabled: 1,
  } as LoginRecord);
});

afterAll(() => company.close());

// Only these four tables are emptied. Rows that a test adds to other tables stay for the tests
// after it, and so does the login record.
beforeEach(async () => {
  await company.dev('reset');
  for (const table of ['settings', 'businessSettings', 'hospitals', 'manufRevisedChoises']) {
    await executeNonQuery('customer', `DELETE FROM ${table}`);
  }
});

test('converts the settings of a branch for their columns, and keeps those of the manufacturer', async () => {
  const sent = {
    caseIdentifierEnabled: 'true',
    patientDOBEnabled: '1',
    useModelN: 1,
    inventoryScanWarehouse: false,
  };
  // The values arrive in mixed forms. The string '1', the number 1 and true are stored as 1, but
  // the string 'true' ends as 0 in caseIdentifierEnabled, and inventoryScanWarehouse is 1 although
  // false was sent. The field nationalProviderIdEnabled goes to a column with another name.
  await settings.saveMultiple(7, [branch(2, { ...sent, nationalProviderIdEnabled: true }), branch(1)]);
  expect(await settings.selectByBranchId(7, 2)).toMatchObject({
    usageSignatureCaptureSalesRep: 1,
    caseIdentifierEnabled: 0,
    patientDOBEnabled: 1,
    useModelN: 1,
    inventoryScanWarehouse: 1,
    isNationalProviderIdEnabled: 1,
    caseIdentifierRequirementActivationDate: '',
    caseIdName: null,
  });

  // The manufacturer is saved between two saves of branches, to show that the second one leaves
  // its columns alone. It reaches the rows of both branches, but its useModelN does not: branch 1
  // still has 0.
  await settings.saveDefaultManufacturer(7, { id: 5, name: 'Maker', caseIdName: 'Ref', useModelN: 1 });
  await settings.saveMultiple(7, [branch(2, { branchName: 'New' })]);
  const kept = { defaultManufId: 5, defaultManufName: 'Maker', caseIdName: 'Ref' };
  expect(await settings.selectByBranchId(7, 2)).toMatchObject({ ...kept, branchName: 'New' });
  expect(await settings.selectByBranchId(7, 1)).toMatchObject({ ...kept, useModelN: 0 });

  // The user no longer belongs to branch 1. Its settings are kept for its cases.
  expect(await settings.select(7)).toMatchObject({ branchId: 2 });

  // Branch 3 is valid and comes before the incomplete row. It must not be stored either, so the
  // whole call succeeds or fails as one.
  const incomplete = { ...branch(2), inventoryCountPostBatchSize: null };
  await expect(settings.saveMultiple(7, [branch(3), incomplete])).rejects.toThrow('NOT NULL');
  expect(await settings.getBranchIdByUserId(7)).toEqual([1, 2]);
});

test('finds each company of a branch and each e-mail address only once', async () => {
  // Company 9 has two addresses in branch 1 and one in branch 2, company 8 is inactive, and
  // company 7 has no address. The row with id 0 carries the address of the branch itself.
  await businessSettings.replaceAll(7, [
    companyRow(0, 'Branch', 1),
    companyRow(9, 'Joints', 2),
    companyRow(9, 'Joints', 3),
    companyRow(9, 'Joints', 4, { branchId: 2 }),
    companyRow(8, 'Closed', 5, { active: 'false' }),
    companyRow(7, 'Arms', null),
  ]);
  const found = async (ids: string, selection: string) =>
    (await businessSettings.selectEmailIdByCompanyIds(7, ids, selection, 1)).map(({ emailId }) => emailId);
  // The selection Standard ignores the given company ids and finds the address of the row with id
  // 0.
  expect(await found('9', 'Standard')).toEqual([1]);
  // Without ids, Companies finds the addresses of all companies of branch 1 except the row with id
  // 0. The inactive company is included here; address 4 is missing because it belongs to branch 2.
  expect(await found('', 'Companies')).toEqual([5, 2, 3]);
  expect(await found('9,7', 'Companies')).toEqual([2, 3]);
  expect(await found('', 'Other')).toEqual([]);
  expect(await businessSettings.selectEmailIdByIds('3,1')).toEqual(['1@x.example', '3@x.example']);
  const companies = await settings.selectCompaniesByUserId(7);
  // Unlike the search for addresses, this list leaves out the inactive company. Joints appears
  // once despite its three rows, and the names are sorted.
  expect(companies.map(({ companyName }) => companyName)).toEqual(['Arms', 'Branch', 'Joints']);
  expect(await settings.selectCompanyNameById(7, 9)).toEqual([{ companyName: 'Joints' }]);
});

// The result undefined differs from an empty list: undefined means that the case does not have POs
// by company, and an empty list that no company has one yet. The form of a stored PO outweighs the
// setting: 'PO 7' gives undefined although the setting is on, and pairs of company id and PO give
// companies although it is off.
test.each([
  [false, '', undefined],
  [true, '', []],
  [true, 'PO 7', undefined],
  [false, '"9||PO 7","8||PO 8"', ['Arms', 'Joints']],
])(
  'returns $2 as the companies that each have a PO in a case (POs by company: %s, PO of the case: %j)',
  async (isByCompany, po, expected) => {
    await settings.saveMultiple(7, [branch(1, { businessUnitIOEnabled: isByCompany })]);
    await businessSettings.replaceAll(7, [companyRow(9, 'Joints', 2), companyRow(8, 'Arms', 3)]);
    const companies = await selectOrderingCompanies(sampleCase({ po }, { usageStatus: 1 }));
    expect(companies?.map(({ name }) => name)).toEqual(expected);
  },
);

test("uses the downloaded settings in the app, and the settings of the case's branch in a case", async () => {
  await settingsDownloads.settings(...session);
  await settingsDownloads.defaultManufacturer(...session);
  await setAppSettings();
  const inForce = {
    branchName: 'Lakeshore',
    gs1AI2s: '01,10,17,21',
    patientDOBEnabled: true,
    revisionInfoRequired: false,
    caseIdName: 'Case Reference',
    isoDateTimeFormat: 4,
  };
  // These values show that both downloads have taken part: the branch comes from the settings, and
  // the name of the case id from the manufacturer.
  expect(app.customerSettings).toMatchObject(inForce);
  expect(app.userSettings.caseIdentifierEnabled).toBe(true);
  expect(localEntries.getItem('parallelLoadingEnabled')).toBe('true');

  // For an unknown branch the lower function returns the plain defaults, whereas branchSettings
  // falls back to the settings in force.
  expect(await settingsLogic.getCustomerSettingsByBranchId(999)).toEqual(customerSettings());
  expect(await branchSettings(999)).toMatchObject(inForce);
  expect(await branchSettings(22)).toMatchObject({
    branchCity: 'Harlan Springs',
    caseIdName: 'Case Reference',
  });
  // The column is changed directly in the database, so that branches 22 and 21 differ and a mix-up
  // of their rows would show.
  await executeNonQuery('customer', 'UPDATE settings SET defaultLoanerBankBranchId = 23 WHERE branchId = 22');
  expect((await branchSettings(22)).defaultLoanerBankBranchId).not.toBe(
    (await branchSettings(21)).defaultLoanerBankBranchId,
  );
  // Reading the settings of another branch must not change those of the app.
  expect(app.customerSettings).toMatchObject(inForce);
});

test('keeps the stored settings if the server sends no usable settings', async () => {
  // A successful download sets this entry to 'true', so 'false' reveals whether a failed one has
  // touched it.
  localEntries.setItem('parallelLoadingEnabled', 'false');
  await settings.saveMultiple(7, [branch(1)]);
  for (const body of [[], null, { faultstring: 'no' }]) {
    await company.dev('reply', { service: 'getSettingsMultiBranchV4', times: 1, body });
    await expect(settingsDownloads.settings(...session)).rejects.toThrow();
  }
  await settings.saveDefaultManufacturer(7, { id: 5 });
  // Each reply is ordered for one request only, so every round of the loop gets its own unusable
  // body.
  for (const body of ['null', [], { error: true }]) {
    await company.dev('reply', { service: 'getDefaultManufacturerV4', times: 1, body });
    await expect(settingsDownloads.defaultManufacturer(...session)).rejects.toThrow();
  }
  expect(await settings.select(7)).toMatchObject({ branchId: 1, defaultManufId: 5 });
  expect(localEntries.getItem('parallelLoadingEnabled')).toBe('false');
});

test('keeps choices for the revised manufacturer that the server no longer sends', async () => {
  // Choice 99 is not in the reply and must survive, so saving merges by id and does not empty the
  // table first. The flags are stored as 0 or 1, and default becomes the column isDefault.
  await manufRevisedChoises.save(7, [{ id: 99, name: 'Old', active: true, default: false }]);
  const body = [{ id: 1, name: 'Yes', default: true, active: false }];
  await company.dev('reply', { service: 'getAllManufacturerRevisedChoiceCodesV4', times: 1, body });
  await settingsDownloads.manufacturerRevisedChoices(...session);
  expect(await manufRevisedChoises.selectAll(7)).toEqual([
    { id: 1, name: 'Yes', active: 0, isDefault: 1 },
    { id: 99, name: 'Old', active: 1, isDefault: 0 },
  ]);
});

test('replaces a list only if the download succeeds, and otherwise reports the right message number', async () => {
  const download = listDownload({
    service: 'getHospitalsV4',
    table: hospitals,
    requestError: [1116, 'msgErrorDownloadingHospitals'],
    storeError: 'Not stored',
  });
  const onUpdate = vi.fn();
  await download(...session, onUpdate);
  const count = await hospitals.count(7);
  expect(count).toBeGreaterThan(0);
  expect(onUpdate).toHaveBeenCalledExactlyOnceWith(count);
  expect((await company.requests()).at(-1)?.parameters).toMatchObject({ numRecords: '999', requestNum: '0' });

  // A lost request, an empty body and a body that is no array fail with the number of the request
  // error. An array whose row lacks required fields passes that check and fails only on storing,
  // so it gives the other text and no number.
  for (const [order, failure] of [
    [{ drop: 'before' }, { number: 1116 }],
    [{ body: null }, { number: 1116 }],
    [{ body: { id: 1 } }, { number: 1116 }],
    [{ body: [{ id: 1 }] }, { text: 'Not stored', number: undefined }],
  ]) {
    await company.dev('reply', { service: 'getHospitalsV4', times: 1, ...order });
    await expect(download(...session, onUpdate)).rejects.toMatchObject(failure as object);
  }
  // The count is unchanged, so the old rows survive even the failure during storing.
  expect(await hospitals.count(7)).toBe(count);
  // An empty array is a valid answer. The list becomes empty, and the caller is told 0.
  await company.dev('reply', { service: 'getHospitalsV4', times: 1, body: [] });
  await download(...session, onUpdate);
  expect(onUpdate).toHaveBeenLastCalledWith(0);
});

test('counts the kits, codes and representatives on the device', async () => {
  await executeNonQuery(
    'customer',
    "INSERT INTO assignedKits (userId, caseId, id, name) VALUES (7, 1, 4, 'K'), (7, 2, 4, 'K')",
  );
  await executeNonQuery(
    'customer',
    "INSERT INTO priceExceptionCodes (userId, branchId, id, name) VALUES (7, 1, 0, 'None'), (7, 1, 3, 'Late')",
  );
  // Kit 4 belongs to two cases but counts once. Of the two price exception codes, the one with id
  // 0 is not counted. The two roles come from '1,8' in the login record.
  expect(await settingsLogic.getUserSettings()).toMatchObject({
    userName: 'rep7',
    userRoles: 2,
    caseIdentifierEnabled: true,
    kits: '1 (0)',
    priceExceptionCodes: 1,
    coverageReps: 0,
  });
});

test("stores no branches in another customer's database if the customer changes at that moment", async () => {
  await createCustomer('north');
  // The save starts while north is open, and the switch to south follows before the save has
  // finished. The rows must go to north, the customer at the time of the call.
  await Promise.all([settings.saveMultiple(7, [branch(1)]), createCustomer('south')]);
  const chosen = await settings.select(7);
  await createCustomer('north');
  expect(chosen).toBeUndefined();
  expect(await settings.select(7)).toMatchObject({ branchId: 1 });
});
