/*
 * Exercises the phone's local storage: lists of hospitals, sign-in records, sign-in history,
 * preferences and the creation of the customer tables. The databases are started and the tables of
 * the customer `north` created once, so the tests share one database. Only `hospitals` is emptied
 * before each test; other rows, the session and local storage carry over from one test to the
 * next. A new test that writes preferences must therefore not run before the one that expects
 * `setUp.get()` to be undefined.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { version } from '../../src/core/version.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { idList } from '../../src/database/idList.ts';
import { type Hospital, hospitals } from '../../src/database/lists/hospitals.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { historyLogin } from '../../src/database/session/historyLogin.ts';
import { type LoginRecord, login } from '../../src/database/session/login.ts';
import { defaultPreferences, setUp, summarisePreferences } from '../../src/database/session/setUp.ts';
import { userVersion } from '../../src/database/session/userVersion.ts';
import { startDatabases } from '../../src/database/start.ts';
import { localEntries } from '../../src/platform/localStorage.ts';

const hospital = (id: number, branchId = 1): Hospital => ({
  id,
  name: `Hospital ${id}`,
  warehouseId: null,
  billToNumber: null,
  replAddresses: [3, 4],
  shipAddresses: 5,
  currencyCode: 'EUR',
  branchId,
  branchName: 'North',
});

beforeAll(async () => {
  await startDatabases();
  await createCustomer('north');
});

beforeEach(() => executeNonQuery('customer', 'DELETE FROM hospitals'));

test('replaces the old list with the downloaded list, but keeps the old list if a record is incomplete', async () => {
  // Two of the three records have the id 1 and differ only in the branch. The count of 2 shows
  // that one id gives one row for a user, whatever the branch.
  await hospitals.saveMultiple(7, [hospital(1), hospital(1, 2), hospital(2)]);
  // The row of user 8 is there to show at the end that replacing and removing the list of user 7
  // leaves other users' rows alone.
  await hospitals.saveMultiple(8, [hospital(9)]);
  expect(await hospitals.count(7)).toBe(2);
  const incomplete = { ...hospital(5), name: null } as never as Hospital;
  // The valid record comes first, so the failure occurs in the middle of the list. The count must
  // still be 2 afterwards: neither the deletion of the old rows nor the new hospital 4 may remain.
  await expect(hospitals.replaceAll(7, [hospital(4), incomplete])).rejects.toMatchObject({ step: 1 });
  expect(await hospitals.count(7)).toBe(2);
  await hospitals.replaceAll(7, [hospital(4)]);
  // The array `[3, 4]` comes back as the text `3,4`, because a list is stored in one column, and
  // the row also has the user id.
  expect(await hospitals.select(7)).toEqual([{ ...hospital(4), replAddresses: '3,4', userId: 7 }]);
  await hospitals.remove(7);
  expect([await hospitals.count(7), await hospitals.count(8)]).toEqual([0, 1]);
});

test('finds rows by a list with more ids than a statement can have values', async () => {
  // Hospital 40,000 has the last id in the list and 40,001 is just outside it. Hospital 3 is in
  // the list, but its branch 2 is not in `[1]`, so only two rows are found.
  await hospitals.saveMultiple(7, [hospital(1), hospital(40_000), hospital(40_001), hospital(3, 2)]);
  const ids = Array.from({ length: 40_000 }, (_, index) => index + 1).join(',');
  const found = await hospitals.selectHospitalsByIds(ids, 7, [1]);
  expect(found.map(({ id }) => id)).toEqual([1, 40_000]);
});

test.each([
  ['3, 4', ['3', '4']],
  [
    [3, 'a"b'],
    ['3', 'a"b'],
  ],
  [12, ['12']],
  ['', []],
  [null, []],
])('reads the ids from %j', (ids, expected) => {
  // `idList` returns JSON text. Numbers become strings, a quotation mark within an id survives,
  // and both an empty text and null give an empty array.
  expect(JSON.parse(idList(ids))).toEqual(expected);
});

test('stores a sign-in without the password, and accepts the same user and password without a network', async () => {
  const empty = Object.fromEntries(
    ['build', 'firstName', 'lastName', 'fullName', 'required', 'roles', 'salesRepIds'].map((key) => [
      key,
      null,
    ]),
  );
  const record = { ...empty, customer: 'west-1', userId: 7, sessionId: 's1', parameters: 'west-1,rep7,pw' };
  await login.save(record as LoginRecord);
  const stored = await login.validateOffLineMode('west-1,rep7,pw');
  expect(stored).toMatchObject({ customer: 'west-1', userId: 7 });
  expect(stored?.parameters).toMatch(/^[\da-f]{32}$/);
  // Only the case of the password differs, and that is enough to find no record.
  expect(await login.validateOffLineMode('west-1,rep7,PW')).toBeUndefined();

  currentSession.save({ ...currentSession.select(), customer: 'west-1' });
  await login.update('west-1', 7, { language: 'de' });
  expect((await login.select(7)).language).toBe('de');
  // A column name cannot be bound as a value in SQL, so a key that is not a known column must be
  // rejected.
  await expect(login.update('west-1', 7, { 'language = 1 --': '' } as never)).rejects.toThrow('no column');
  expect(await login.select(8)).toEqual({});

  await createCustomer('north');
});

test('treats a user as new until all lists are downloaded, and again after another user has signed in', async () => {
  const isFirstLogin = async (userId: number) => {
    await historyLogin.save(userId, 's');
    return historyLogin.isFirstLogin(userId);
  };
  expect([await isFirstLogin(7), await isFirstLogin(7)]).toEqual([true, true]);
  await userVersion.save(7, version);
  // The calls run from left to right, and each one is a new sign-in. User 7 is no longer new after
  // `userVersion.save`, user 8 is new, and then user 7 is new again because user 8 came in
  // between.
  expect([await isFirstLogin(7), await isFirstLogin(8), await isFirstLogin(7)]).toEqual([false, true, true]);
  expect(await isFirstLogin(7)).toBe(true);
});

test('stores the preferences as one flag for each choice, and changes only the given preferences', () => {
  expect(setUp.get()).toBeUndefined();
  setUp.set({ ...defaultPreferences, caseDownloads: 'both', appMode: 'offLine', caseRangeEnd: 7 });
  setUp.change({ prefsChanged: true });
  // One choice becomes several flags of which one is true: `both` sets only `caseDownloadsBoth`.
  // `kitDownloads` comes from the defaults, and the change of `prefsChanged` leaves `caseRangeEnd`
  // at 7.
  expect(localEntries.getItem('setUp')).toBe(
    '{"caseDownloadsMine":false,"caseDownloadsAll":false,"caseDownloadsCoverageRep":false,' +
      '"caseDownloadsBoth":true,"appModeOnLine":false,"appModeOffLine":true,"kitDownloads":true,' +
      '"caseRangeStart":0,"caseRangeEnd":7,"prefsChanged":true}',
  );
  expect(summarisePreferences(setUp.get() ?? defaultPreferences)).toBe('SR/CR, -0 +7, Off-line');
});

test('creates all tables of a customer in the defined order', async () => {
  const sql = "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'";
  const names = (await executeReader('customer', sql)).map(({ name }) => name);
  // The query has no ORDER BY, so the names are expected in the order in which the tables were
  // created. A new table changes the count, and perhaps the last name.
  expect([names.length, names[0], names.at(-1)]).toEqual([59, 'login', 'caseShipmentStatusCodes']);
});
