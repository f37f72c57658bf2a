import { beforeEach, expect, test, vi } from 'vitest';
import { hasMissingLinks } from '../../src/bl/case/missingLinks.ts';
import { type CaseRecord, noChoice, type OpenCase } from '../../src/bl/case/openCase.ts';
import { validateCase } from '../../src/bl/case/validateCase.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { requestData } from '../../src/synchronization/download.ts';
import { column, emptyTables } from './caseSample.ts';
import { sampleCase } from './openCaseSample.ts';

vi.mock(import('../../src/synchronization/download.ts'), async (original) => ({
  ...(await original()),
  requestData: vi.fn(),
}));

let replies: Record<string, unknown>;
const asked = () => vi.mocked(requestData).mock.calls.map(([service]) => service);

beforeEach(async () => {
  await emptyTables();
  replies = { checkCaseEntityAvailability: {}, getRFIDDetails: [], checkInvalidCatalogNumber: 'null' };
  vi.mocked(requestData).mockReset();
  vi.mocked(requestData).mockImplementation(async (...[service]) => {
    if (!(service in replies)) throw new Error('no answer');
    return replies[service] as never;
  });
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7, sessionId: 'S7' });
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  await executeNonQuery(
    'customer',
    `INSERT INTO salesReps (userId, salesRepID, originalSalesRepID, salesRepName, warehouseId, branchId,
       hospitalIds, physicianIds, procedureIds)
     VALUES (7, 7, 1, 'Maya', 1, 1, '3,30', '4', '5')`,
  );
});

const useTag = (rfid: string, catalog: string, lotCode: string) =>
  executeNonQuery(
    'customer',
    `INSERT INTO usage (userId, caseId, rfid, catalog, lotCode, quantity, externalQuantity, committedToServer)
     VALUES (7, 5001, ?, ?, ?, 1, 0, 0)`,
    [rfid, catalog, lotCode],
  );

function changed(record: Partial<CaseRecord>, values: Partial<OpenCase> = {}): OpenCase {
  const openCase = sampleCase({}, values);
  return { ...openCase, record: { ...openCase.record, ...record } };
}

test('asks the server only about a hospital that the user has changed, and refuses an inactive one', async () => {
  await validateCase(sampleCase());
  expect(asked()).toEqual([]);
  const moved = changed({ hospital: { id: 8, name: 'Harbour' } });
  await validateCase(moved);
  expect(asked()).toEqual(['checkCaseEntityAvailability']);
  replies.checkCaseEntityAvailability = { hospitalAvailable: false };
  await expect(validateCase(moved)).rejects.toThrow('1051');
});

const tag = { RFID: '900', catNum: 'AB12', lotCode: 'L1', statusId: 1 };

test.each([
  [
    'accepts a tag if number and lot differ only in dashes and letter case',
    ['ab-12', 'l1'],
    [tag],
    undefined,
  ],
  ['refuses a tag of another lot', ['AB12', 'L2'], [tag], '2201'],
  ['refuses a tag that was used before', ['AB12', 'L1'], [{ ...tag, statusId: 3 }], '2201'],
  ['refuses a tag that the server does not know', ['AB12', 'L1'], [], '2201'],
  ['adds the missing number and lot of a tag from the server', ['', ''], [tag], undefined],
])('%s', async (_, [catalog = '', lot = ''], reply, failure) => {
  await useTag('900', catalog, lot);
  replies.getRFIDDetails = reply;
  const check = validateCase(sampleCase());
  if (failure) await expect(check).rejects.toThrow(failure);
  else await check;
  if (!catalog)
    expect(await column("SELECT catalog || lotCode FROM usage WHERE rfid = '900'")).toEqual(['AB12L1']);
});

test.each([
  ['cannot be reached', async () => Promise.reject(new Error('no answer'))],
  ['never answers', () => new Promise<never>(() => undefined)],
])('allows the save if the server %s, but still requires the fields of a new case', async (_, answer) => {
  await useTag('900', 'AB12', 'L1');
  vi.mocked(requestData).mockImplementation(answer);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const check = validateCase(changed({ hospital: { id: '', name: '' } }));
  const checkOfNew = validateCase(changed({ hospital: { id: 9, name: '' }, procedure: noChoice }, { id: 0 }));
  checkOfNew.catch(() => undefined);
  await vi.waitFor(() => expect(asked()).toHaveLength(2));
  vi.runAllTimers();
  vi.useRealTimers();
  expect(await check).toMatchObject({ number: 1081 });
  await expect(checkOfNew).rejects.toThrow('Please select Procedure.');
});

test('sends no requests in Off-line mode', async () => {
  await useTag('900', 'AB12', 'L1');
  setUp.set({ ...defaultPreferences, appMode: 'offLine' });
  expect(await validateCase(changed({ hospital: { id: '', name: '' } }))).toBeDefined();
  expect(asked()).toEqual([]);
});

test('refuses a case of the user if the list of representatives does not contain the user', async () => {
  const own = sampleCase();
  await validateCase(own);
  await executeNonQuery('customer', 'UPDATE salesReps SET salesRepID = 8');
  await expect(validateCase(own)).rejects.toThrow('Please select Sales Rep. (1031)');
  await validateCase(sampleCase({ caseStatusID: 4 }, { updateUsages: true }));
  await validateCase(sampleCase({ salesRep: { id: 8, name: 'Bart' } }));
  // Nobody is refused if the list is empty, because it was not downloaded yet.
  await executeNonQuery('customer', 'DELETE FROM salesReps');
  await validateCase(own);
});

test('reports missing links if the branch no longer offers the hospital or a product system of a case', async () => {
  await executeNonQuery(
    'customer',
    `INSERT INTO procedures (userId, active, id, name, productSystemCategoryIDs, branchId)
     VALUES (7, 1, 5, 'Total Knee', '9', 1)`,
  );
  await executeNonQuery(
    'customer',
    `INSERT INTO prodSystemCats (userId, id, name, productSystemIDs, branchId) VALUES (7, 9, 'Knees', ' 12, 14', 1)`,
  );
  const system = { id: '14', name: 'K2', categoryId: '9', categoryName: 'Knees', quantity: 1 };
  const productSystems = [system];
  expect(await hasMissingLinks(sampleCase({ productSystems }))).toBe(false);
  expect(await hasMissingLinks(sampleCase({ hospital: { id: 33, name: '' } }))).toBe(true);
  expect(await hasMissingLinks(sampleCase({ productSystems: [{ ...system, id: '1' }] }))).toBe(true);
  expect(await hasMissingLinks(sampleCase({ productSystems: [{ ...system, categoryId: '8' }] }))).toBe(true);
});
