/** Tests the sample company itself: saved data must be in the next download, and the `/dev/` switches must work. */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Client, openClient } from './devserverClient.ts';

/**
 * A fixed date, 14 May 2031, because months count from 0 here. `day` is the same date in packed
 * form, so a download for it covers the new case.
 */
const today = new Date(2031, 4, 14, 10, 30);
const day = { startDate: '2031||05||14', endDate: '2031||05||14' };

let client: Client;

beforeAll(async () => {
  client = await openClient({ today });
});
afterAll(() => client.close());
// The tests change the same company, so each one starts from the original data.
beforeEach(() => client.dev('reset'));

/**
 * Values are sent as text. `||` separates the parts of an entry, `~` separates entries, and a
 * missing value is the word `null`.
 */
const newCase = {
  caseID: '1001',
  caseStatusID: '1',
  hospitalID: '2002',
  notes: 'Bring the long stems',
  patient: 'P. Brück',
  physicianID: '3001',
  procTypeID: '501',
  procDateTime: '2031||05||14||15||45',
  productSystems: '401||null||301||2',
  salesRepId: '1007',
  po: '9||A1~83||null',
  ageOfPatient: '66',
  salesRepSignatureName: 'Maya',
  salesRepSignatureData: encodeURIComponent('iVBORw0KGgo+/w=='),
  accountSignatureName: 'null',
  accountSignatureData: 'null',
  coverageRepId: '-1',
  nationalProviderId: '1900000001',
  inventoryItemIds: [10001, 2],
  isConfirmed: 'true',
  sex: 'F',
};

test('returns a saved case with its usage and its photo in the next download', async () => {
  const saved = await client.call('updateCaseHeaderNewV2', newCase);
  expect(saved).toMatchObject({ errorCode: '', isConfirmed: 'true', accountSignatureUrl: '' });
  expect(saved.id).toBeGreaterThan(2000);
  const caseId = String(saved.id);
  const line = '1||vpk-f01||L1||||3921||3921||0||0||0||||31||||||||1';
  // The server accepts a batch by its session, its request number and the timestamp that the phone
  // received last. The defaults stand for the first phone.
  const sendUsage = (requestNum: string, usageTimestamp: string, sessionId = 'S1007-1') =>
    client.call('updateCaseUsageItemsV2', {
      sessionId,
      caseId,
      requestNum,
      usageTimestamp,
      usageItems: [line],
    });
  // The reply has a new timestamp, which the next batch must send back.
  const first = await sendUsage('1', saved.usageTimestamp);
  await sendUsage('2', first.usageTimestamp);
  // Refused, because this other phone has not downloaded the latest usage.
  expect(await sendUsage('2', first.usageTimestamp, 'S1007-2')).toMatchObject({ errorCode: '1' });
  // The first phone sends the second batch again, as if the reply was lost.
  expect(await sendUsage('2', first.usageTimestamp)).toMatchObject({ errorCode: '0' });
  // Number 1 is not the latest batch of this phone, so it does not count as a repetition, and its
  // timestamp is out of date.
  expect(await sendUsage('1', first.usageTimestamp)).toMatchObject({ errorCode: '1' });
  await client.call('cleanUpCaseOrders', { caseId });
  // The picture is encoded because base64 text can contain `+` and `/`, which have a meaning of
  // their own in form data and addresses.
  expect(await client.call('updatePhoto', { caseID: caseId, data: encodeURIComponent('/9j/4A+=') })).toEqual({
    photoCount: 1,
  });

  const timestamps = await client.call('getCaseTimestamps', { salesRepID: '1007', ...day });
  // The year is followed by five parts of two digits: month, day, hour, minute and second.
  expect(timestamps).toContainEqual({
    id: saved.id,
    timestamp: expect.stringMatching(/^2031(\|\|\d\d){5}$/),
  });
  const [entry] = await client.call('getCaseService', { caseId });
  // The download differs from what was sent: the coverage representative -1 becomes 0, `F` becomes
  // `Female`, and the server fills in the name of the product system that was sent as `null`.
  expect(entry.caseServiceEntityWS).toMatchObject({
    hospitalName: "St. Aurelia's Medical Center",
    branchId: 21,
    coverageRepID: 0,
    sex: 'Female',
    imageCount: 1,
    usageStatus: 1,
    assignedProdSystems: '401||Velantra Primary Knee||301||2',
    notes: expect.stringContaining('Bring the long stems||'),
  });
  // The flat list `[10001, 2]` is read as a pair: two pieces of item 10001.
  expect(entry.caseRequestedInventoryWS).toMatchObject([{ inventoryItemId: 10001, qty: 2 }]);
  // Only the first of the two entries in `po` comes back, because the number of the second is
  // `null`.
  expect(entry.caseOrderPOWS).toEqual([{ businessUnitId: 9, poNumber: 'A1' }]);
  // Five batches were sent, but only two lines exist: two batches were refused, and the repeated
  // one was confirmed without being stored again.
  expect(entry.caseUsageFull).toMatchObject(
    Array(2).fill({ catalog: 'vpk-f01', unitListPrice: 2890, usageTypeId: 2 }),
  );
  const signature = await fetch(saved.salesRepSignatureUrl);
  // The signature must come back unchanged, including the `+` and `/` at its end.
  expect(Buffer.from(await signature.arrayBuffer()).toString('base64')).toBe('iVBORw0KGgo+/w==');
});

test("adds a physician from the public registry to the company's list when a case with them is saved", async () => {
  const found = JSON.parse(
    await client.call('getNPIData', { path: 'https://registry.example/?last_name=Lee&state=OH' }),
  );
  // The answer is JSON within a text, so it had to be parsed a second time.
  const [{ number, basic }] = found.results;
  expect(basic).toEqual({ first_name: 'Ann', last_name: 'Lee' });
  // The physician has no id in the company yet, so the registry number is sent in its place. The
  // reply contains the id to look for in the company's list and in the list of the representative.
  const physician = { physicianID: number, nationalProviderId: number, physicianFullname: 'Lee, Ann' };
  const saved = await client.call('updateCaseHeaderNewV2', { ...newCase, ...physician });
  const [{ physicianWS }] = await client.call('getPhysiciansNewV4');
  expect(physicianWS).toContainEqual(
    expect.objectContaining({ id: saved.physicianID, fullName: 'Lee, Ann', nationalProviderId: number }),
  );
  const [rep] = await client.call('getSalesRepsV4');
  expect(rep.physicianIds).toContain(saved.physicianID);
});

test('locks a case when its prices are saved', async () => {
  const { cases } = client.company.sample;
  const used = [...cases.values()].find(({ usageStatus }) => usageStatus === 1);
  const caseId = String(used?.id);
  const [line] = await client.call('getCaseUsagePricing', { caseId });
  const data = [`${line.caseUsageItemId}||12.5||802||Deal||null||||||||null||null||null||null||||false`];
  const [changed] = await client.call('updateCaseUsagePricing', { caseId, data });
  expect(changed).toMatchObject({ price: 12.5, contractName: 'Deal' });
  const refused = await client.call('updateCaseHeaderNewV2', { ...newCase, caseID: caseId });
  // Saving a price moves the usage status from 1 to 3, and from then on the server refuses changes
  // to the case.
  expect(refused).toMatchObject({ errorCode: 'cap edit', usageStatus: 3 });
});

test('sends the answers that a test has ordered, one after the other, and then real answers again', async () => {
  const order = { service: 'getCaseCancelTypes' };
  // Orders for one service queue up: the first covers two answers, and the next two cover one
  // each. The fifth question gets the real list.
  await client.dev('reply', { ...order, times: 2, body: { faultstring: 'Closed' } });
  await client.dev('reply', { ...order, status: 500, text: 'no JSON' });
  await client.dev('reply', { ...order, drop: 'after' });
  const ask = () => client.call('getCaseCancelTypes');
  expect([await ask(), await ask()]).toEqual([{ faultstring: 'Closed' }, { faultstring: 'Closed' }]);
  await expect(ask()).rejects.toThrow('JSON');
  await expect(ask()).rejects.toThrow();
  expect(await ask()).toHaveLength(23);
  // Five questions were asked. The calls of the `/dev/` switches are not counted, and neither are
  // requests from before the reset.
  expect(await client.requests()).toHaveLength(5);
});

test('stores a case if only the answer is lost, but not if the request is lost', async () => {
  // Returns the number of cases on that day, which is enough to see whether one was added.
  const ids = async () => (await client.call('getCaseTimestamps', { salesRepID: '1007', ...day })).length;
  const before = await ids();
  await client.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
  await expect(client.call('updateCaseHeaderNewV2', newCase)).rejects.toThrow();
  expect(await ids()).toBe(before);
  await client.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'after' });
  await expect(client.call('updateCaseHeaderNewV2', newCase)).rejects.toThrow();
  // The caller sees an error in both cases, but here the server has stored the case. An app that
  // simply sent it again as new would create a second one.
  expect(await ids()).toBe(before + 1);
});

test('changes the sample data through the switches, and restores the original data', async () => {
  const timestamps = () => client.call('getCaseTimestamps', { salesRepID: '1007', ...day });
  const [first, second] = await timestamps();
  await client.dev('touchCase', { caseId: first.id });
  await client.dev('dropCase', { caseId: second.id });
  await client.dev('user', { user: 'rep7', roles: [2] });
  await client.dev('customer', { customer: 'north', SSOEnabled: true });
  const changed = await timestamps();
  expect(changed[0].id).toBe(first.id);
  // Comparing the timestamps as text works because their parts have a fixed width and run from the
  // year to the second.
  expect(changed[0].timestamp > first.timestamp).toBe(true);
  expect(changed).not.toContainEqual(second);
  // The user was changed as `rep7` but signs in as `REP7`, so the case of the name does not
  // matter. The case of the password does, as the last check shows.
  const signIn = { username: 'REP7~1027', password: 'Secret12' };
  expect(await client.call('login', signIn)).toMatchObject({ roles: [2] });
  expect(await client.call('checkCustomerSSO')).toMatchObject({ SSOEnabled: true });
  await client.dev('reset');
  expect(await timestamps()).toEqual([first, second, ...(await timestamps()).slice(2)]);
  expect(await client.call('login', signIn)).toMatchObject({
    roles: [1],
    localizationURL: `${client.url}/resource/properties/`,
  });
  // A wrong password gives null as the answer, not an error.
  expect(await client.call('login', { ...signIn, password: 'secret12' })).toBeNull();
});
