/*
 * Checks the modules that read and write the local case tables, against an SQLite database that is
 * emptied before each test. A test puts rows in with sample helpers or the modules themselves,
 * runs one operation, and reads the result through a module or with plain SQL. Plain SQL matters
 * where a module hides what is stored, since caseDetailFull.select can answer from another user's
 * row. Three rules recur: rows belong to a pair of user and case, "*" in noSave marks unsent
 * changes that downloads and purges must leave alone, and the ids from 1000 to 1999 are local
 * ones.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { packDate } from '../../src/core/dates.ts';
import { alert } from '../../src/core/dialogs.ts';
import { assignedKits } from '../../src/database/case/assignedKits.ts';
import { caseDetailFull } from '../../src/database/case/caseDetailFull.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { caseInventoryItems } from '../../src/database/case/caseInventoryItems.ts';
import { caseNotes } from '../../src/database/case/caseNotes.ts';
import { caseSending } from '../../src/database/case/caseSending.ts';
import { caseShippingInstructions } from '../../src/database/case/caseShippingInstructions.ts';
import { caseSignatures } from '../../src/database/case/caseSignatures.ts';
import { purgeCases, removeCases, removeDeletedCase } from '../../src/database/case/deleteCases.ts';
import { KitItems } from '../../src/database/case/KitItems.ts';
import { loanerBankRequest } from '../../src/database/case/loanerBankRequest.ts';
import { nextLocalId } from '../../src/database/case/localCaseIds.ts';
import { waitingPhotos } from '../../src/database/case/waitingPhotos.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { caseSyncStates } from '../../src/database/sync/caseSyncStates.ts';
import { changeUnlessUnsent } from '../../src/database/sync/changeUnlessUnsent.ts';
import { caseTables } from '../../src/database/unsentCases.ts';
import { usage } from '../../src/database/usage/usage.ts';
import { addCase, addUnit, column, emptyTables, removeFullRow } from './caseSample.ts';

// Nobody can answer a dialog here, so the replacement resolves to true at once. It also records
// its calls, which the test about missing room on the device reads.
vi.mock(import('../../src/core/dialogs.ts'), () => ({ alert: vi.fn(async () => true) }));

// The tests reuse ids such as 5001 and compare whole tables, so rows left by an earlier test would
// break them.
beforeEach(emptyTables);

const kit = (id: number) => ({
  id,
  name: `Kit ${id}`,
  locationId: 1,
  statusId: 1,
  caseKitInstanceStatusId: 1,
});
/**
 * The id of the item and the id of its kit are independent, so the same item can be stored in two
 * kits: kitItem(1, 5002) and kitItem(1, 1) differ only in kitId.
 */
const kitItem = (id: number, kitId: number) => ({
  id,
  kitId,
  catNum: `C${id}`,
  desc: null,
  lotCode: null,
  listPrice: 1,
  currencyCode: 'USD',
  statusCode: 1,
  rfid: null,
});

/**
 * Reads the table directly, because caseDetailFull.select may return the row of another user and
 * so cannot prove whose row was written. The result is undefined if the user has no full row.
 */
const storedPO = async (userId: number, caseId: number) =>
  (await column('SELECT po FROM caseDetailFull WHERE userId = ? AND id = ?', userId, caseId))[0];

test("reads each user's own row if two users of the device have the same case", async () => {
  await addCase(7, 5001, { po: 'A', patient: 'seven', hospitalID: 3 });
  await addCase(8, 5001, { po: 'B', patient: 'eight', hospitalID: 4 });
  expect(await caseDetailFull.select(7, 5001)).toMatchObject({ userId: 7, po: 'A', patient: 'seven' });
  expect(await caseDetailFull.select(8, 5001)).toMatchObject({ userId: 8, po: 'B', patient: 'eight' });

  // An unconfirmed row stays stored but is hidden from select; only selectUnConfirmed still finds
  // it. The empty noSave shows that this is not the same as having unsent changes.
  await caseDetailFull.updateIsConfirmed(7, 5001, 0);
  expect(await caseDetailFull.select(7, 5001)).toBeNull();
  expect(await caseDetailFull.selectUnConfirmed(7, 5001)).toMatchObject({ po: 'A', noSave: '' });
});

test("reads another user's full row if the user has none, and stores changes in a copy", async () => {
  await addCase(7, 5001, { po: 'A', notes: 'of 7' });
  await addCase(8, 5001, { po: 'B' });
  // From here on, the only full row of case 5001 is the one of user 7 with po "A". Reading "A"
  // under userId 8 therefore proves that the row was borrowed and given the id of the asking user.
  await removeFullRow(8, 5001);
  expect(await caseDetailFull.select(8, 5001)).toMatchObject({ userId: 8, po: 'A' });

  // The borrowed row must be copied before the change is written. Without the copy, the update
  // would either find no row of user 8 or change the one of user 7.
  await caseDetailFull.updateById(8, 5001, { po: 'C' });
  expect(await storedPO(7, 5001)).toBe('A');
  expect(await storedPO(8, 5001)).toBe('C');

  await addCase(8, 5002, { po: 'D' });
  await removeFullRow(8, 5002);
  await addCase(7, 5002, { po: 'E' });
  // Marking the case as unsent is enough to make the copy. The row of user 7 is deleted right
  // afterwards, so the "E" that is read below can only come from a copy stored for user 8.
  await caseHeaders.updateNoSave(8, 5002, 5002, '*');
  await removeFullRow(7, 5002);
  expect(await caseDetailFull.select(8, 5002)).toMatchObject({ po: 'E' });
});

test("does not read another user's full row if it has unsent changes", async () => {
  await addCase(7, 5001, { po: 'unsent' });
  await caseHeaders.updateNoSave(7, 5001, 5001, '*');
  // User 8 gets a header row only, so a read of the full case has nothing but the row of user 7 to
  // fall back on, and that one is marked "*".
  await caseHeaders.saveMultiple(8, [{ id: 5001, branchId: 1 }]);
  expect(await caseDetailFull.selectUnConfirmed(8, 5001)).toBeNull();
  await caseHeaders.updateNoSave(8, 5001, 5001, '*');
  // Marking the case for user 8 must not create a copy either, or the unsent "*" changes of user 7
  // would end up in the case of user 8.
  expect(await column('SELECT userId FROM caseDetailFull')).toEqual([7]);
});

test("copies another user's accepted usage and requested items at the first change, but not again later", async () => {
  const item = { caseId: 5001, inventoryItemId: 1, catNum: 'A', qty: 1 };
  await addCase(7, 5001, { usageTimestamp: 'of 7' });
  await addUnit({ userId: 7, catalog: 'accepted', committedToServer: 1 });
  await addUnit({ userId: 7, catalog: 'not sent', committedToServer: 0 });
  await caseInventoryItems.saveMultiple(7, [item]);
  // User 8 has had the case before. These rows are outdated, except for the unit that was not sent.
  await caseHeaders.saveMultiple(8, [{ id: 5001, branchId: 1, usageTimestamp: 'newer' }]);
  await addUnit({ userId: 8, catalog: 'outdated', committedToServer: 1 });
  await addUnit({ userId: 8, catalog: 'mine', committedToServer: 0 });
  await caseInventoryItems.saveMultiple(8, [{ ...item, inventoryItemId: 2 }]);

  // The names are sorted so that the order of the query does not matter. getItems gives null when
  // there are no rows, which the optional chaining turns into undefined.
  const read = async () => ({
    usage: (await usage.selectUsagesByCaseId(8, 5001)).map(({ catalog }) => catalog).sort(),
    items: (await caseInventoryItems.getItems(8, 5001))?.map(({ inventoryItemId }) => inventoryItemId),
    stamp: (await caseDetailFull.selectUnConfirmed(8, 5001))?.usageTimestamp,
  });
  await caseHeaders.updateNoSave(8, 5001, 5001, '*');
  // From user 7 come the committed unit, item 1 and the stamp "of 7", but not the unit "not sent".
  // They replace the unit "outdated", item 2 and the stamp "newer" of user 8, whose own
  // uncommitted unit "mine" survives.
  expect(await read()).toEqual({ usage: ['accepted', 'mine'], items: [1], stamp: 'of 7' });

  // User 8 now has a full row. Marking the case once more must not copy again, or units and items
  // that the user has deleted would come back.
  await usage.removeByCaseId(8, 5001);
  await caseInventoryItems.deleteItems(8, 5001);
  await caseHeaders.updateNoSave(8, 5001, 5001, '*');
  expect(await read()).toEqual({ usage: [], items: undefined, stamp: 'of 7' });
});

test("does not treat a copy of another user's row as up to date", async () => {
  await addCase(7, 5001);
  await caseHeaders.saveMultiple(8, [{ id: 5001, branchId: 1 }]);
  await caseHeaders.updateNoSave(8, 5001, 5001, '*');
  await caseDetailFull.updateById(8, 5001, { po: 'C' });
  // The copy exists and holds "C", but it was not downloaded for user 8. A fullRowTime of null
  // keeps the sync from taking it for a current row.
  expect(await caseSyncStates.select(8)).toMatchObject([{ id: 5001, fullRowTime: null }]);
  expect(await storedPO(8, 5001)).toBe('C');
});

test("does not change another user's notes and requested items when a case is downloaded", async () => {
  const note = { noteId: 1, changedBy: 'x', changedDate: '', notes: 'n' };
  const item = { caseId: 5001, inventoryItemId: 1, catNum: 'A', qty: 1 };
  // User 8 comes second, so a delete or replace that forgot the user would destroy the rows of
  // user 7 that are checked below. The quantity equals the user id to tell the two items apart.
  for (const userId of [7, 8]) {
    await caseNotes.update(userId, 5001, [note]);
    await caseInventoryItems.deleteItems(userId, 5001);
    await caseInventoryItems.saveMultiple(userId, [{ ...item, qty: userId }]);
  }
  expect(await caseNotes.select(7, 5001)).toHaveLength(1);
  expect(await caseInventoryItems.getItems(7, 5001)).toMatchObject([{ qty: 7 }]);
  await caseInventoryItems.deleteItems(7, 5001);
  expect(await caseInventoryItems.getItems(7, 5001)).toBeNull();
  expect(await caseInventoryItems.getItems(8, 5001)).toMatchObject([{ qty: 8 }]);
});

/** A surgery so long ago that every purge deletes its case. */
const past = { procDateTime: packDate('2020-01-01') };

// Each entry is another way in which rows get deleted, and the same expectations hold for all
// four. Some of them name the protected cases explicitly, so the protection must lie in the
// deletion itself and not in the choice of ids.
test.each<[string, () => Promise<unknown>]>([
  ['the purge by days', () => purgeCases(7, '2029-01-01', '2031-01-01')],
  ['the download of kit items of some cases', () => KitItems.deleteByCaseId(7, '1005,5001,5002')],
  ['the download of kit items of some days', () => KitItems.removeOfDays(7, '2019-01-01', '2021-01-01')],
  ['the removal of unlisted cases', () => removeCases(7, [1005, 5001, 5002])],
])('keeps unsent cases, and cases of another user, in %s', async (_, remove) => {
  // Only case 5002 of user 7 may go. Case 1005 has a local id, 5001 is marked "*", and the second
  // 5002 belongs to user 8.
  const cases = [
    [7, 1005, ''],
    [7, 5001, '*'],
    [7, 5002, ''],
    [8, 5002, ''],
  ] as const;
  const request = { branchId: 1, shipToAddressId: 1, attention: '', arriveByDate: '' };
  for (const [userId, id, noSave] of cases) {
    await addCase(userId, id, { ...past, noSave });
    // The kit and the kit item take the id of the case, so the column id identifies the case in
    // assignedKits and kitItems too.
    await assignedKits.saveMultiple(userId, id, [kit(id)]);
    await KitItems.saveMultiple(userId, [kitItem(id, id)]);
    await loanerBankRequest.update(userId, id, { ...request, shippingMethodId: 1, productSystemIds: '1' });
  }
  await remove();
  const counts = { caseHeaders: 'id', caseDetailFull: 'id', assignedKits: 'id', kitItems: 'id' };
  let removed = 0;
  for (const [table, id] of Object.entries({ ...counts, loanerBankRequest: 'caseId' })) {
    // User and case are joined into one key, as "7-5002" and "8-5002" would be the same case
    // otherwise. The table name is compared as well, so that a failure shows where rows were lost.
    const left = await column(`SELECT userId || '-' || ${id} FROM ${table}`);
    expect([table, left]).toEqual([table, expect.arrayContaining(['7-1005', '7-5001', '8-5002'])]);
    removed += 4 - left.length;
  }
  // The four ways do not have to empty the same tables, so only the sum counts. Without this
  // check, a removal that does nothing would pass.
  expect(removed).toBeGreaterThan(0);
});

test('purges whole days, and deletes cases together with their kits and kit items', async () => {
  // The times lie on both sides of the limits: 5001 is one minute before the first day to keep,
  // 5002 at its very start, 5003 in the last minute of the last day, and 5004 at the midnight that
  // ends it.
  const days = { 5001: '03-04 23:59', 5002: '03-05 00:00', 5003: '03-07 23:59', 5004: '03-08 00:00' };
  for (const [id, time] of Object.entries(days)) {
    await addCase(7, Number(id), { procDateTime: packDate(`2030-${time}`) });
    // Kit 1 belongs to all four cases and must outlive the two that are purged, because 5002 and
    // 5003 still use it.
    await assignedKits.saveMultiple(7, id, [kit(Number(id)), kit(1)]);
    await KitItems.saveMultiple(7, [kitItem(1, Number(id)), kitItem(1, 1)]);
  }
  // This case was moved to one of the days to keep. Only its header row has the new time.
  await addCase(7, 5005, { procDateTime: packDate('2030-04-01 08:00') });
  await caseHeaders.updateCustom(7, 5005, { procDateTime: packDate('2030-03-06 08:00') });

  await purgeCases(7, '2030-03-04T23:59:59.999', '2030-03-08');
  const kept = [5002, 5003];
  // Case 5005 is kept in both tables although its full row still says April 1. The purge must
  // therefore go by the time in the header row, and delete or keep the two rows together.
  expect(await column('SELECT id FROM caseHeaders ORDER BY id')).toEqual([...kept, 5005]);
  expect(await column('SELECT id FROM caseDetailFull ORDER BY id')).toEqual([...kept, 5005]);
  expect(await column('SELECT DISTINCT caseId FROM assignedKits ORDER BY caseId')).toEqual(kept);
  // Kits 5001 and 5004 lose their items with their cases. The item of kit 1 was saved four times
  // but is one row, since saving it again replaces it.
  expect(await column('SELECT kitId FROM kitItems ORDER BY kitId')).toEqual([1, ...kept]);
});

test('deletes the rows of a deleted case in all tables', async () => {
  const tables = Object.entries(caseTables);
  for (const id of [5001, 5002, 5003]) {
    await addCase(7, id, past);
    await addUnit({ caseId: id });
    await assignedKits.saveMultiple(7, id, [kit(id)]);
    await caseNotes.update(7, id, [{ noteId: id, changedBy: '', changedDate: '', notes: '' }]);
    await caseSignatures.insertAccountSignature(7, id, 'Ann', 'drawn');
  }
  await removeCases(7, [5001]);
  // Gives one table name for each remaining row of cases 5001 and 5002, so that a failed
  // comparison names the tables that were forgotten.
  const left = () =>
    Promise.all(tables.map(([table, id]) => column(`SELECT '${table}' FROM ${table} WHERE ${id} < 5003`)));
  // Case 5001 is gone and 5002 is complete: header row, full row, unit, kit, note and signature
  // make six rows.
  expect((await left()).flat()).toHaveLength(6);
  // The mark protects 5003 from the purge, although its surgery is as old as that of 5002. Its
  // unit must then still be there at the end.
  await caseHeaders.updateNoSave(7, 5003, 5003, '*');
  await purgeCases(7, '2029-01-01', '2031-01-01');
  expect((await left()).flat()).toEqual([]);
  expect(await column('SELECT caseId FROM usage')).toEqual([5003]);
});

test('keeps a case that is no longer listed while it has an unsent photo, until the user agrees to delete it', async () => {
  for (const id of [5001, 5002, 5003]) await addCase(7, id);
  for (const caseId of [5001, 5002]) {
    const id = await waitingPhotos.add(7, { caseId, thumbnail: '', size: 1 }, 'picture');
    // The photo of case 5002 is sent, but not in the server's list yet.
    await waitingPhotos.update({ id, others: '[]', isSent: Number(caseId !== 5001), isDropped: 0 });
  }
  await removeCases(7, [5001, 5002, 5003]);
  // Only the unsent photo holds its case back. 5002 has a photo that was sent and 5003 has none,
  // so both are deleted.
  expect(await column('SELECT id FROM caseHeaders')).toEqual([5001]);
  await removeDeletedCase(7, 5001);
  expect(await column('SELECT id FROM caseHeaders')).toEqual([]);
  // Deleting 5001 with the user's consent also discards its photo. The sent photo of 5002 stays,
  // even though its case was removed before.
  expect(await column('SELECT caseId FROM waitingPhotos')).toEqual([5002]);
});

test('gives a new case the id after the greatest local id, then the lowest free one, and fails without a free id', async () => {
  // Occupies the ids from first to last, both included, for user 8. The recursive query makes the
  // numbers, so that hundreds of rows need only one statement: fill(1000, 1003) inserts four.
  const fill = (first: number, last: number) =>
    executeNonQuery(
      'customer',
      `WITH RECURSIVE ids(id) AS (SELECT ?1 UNION ALL SELECT id + 1 FROM ids WHERE id < ?2)
       INSERT INTO caseDetailFull (userId, id, branchId) SELECT 8, id, 1 FROM ids`,
      [first, last],
    );
  expect(await nextLocalId()).toBe(1000);
  await addCase(7, 1005);
  await addCase(8, 1700);
  await addCase(8, 5001);
  // The greatest local id is 1700, of user 8, so ids of both users count. 5001 is outside the
  // local range and is ignored.
  expect(await nextLocalId()).toBe(1701);
  // With 1999 taken there is no id after the greatest one, and the search starts from the bottom:
  // 1000 to 1003 are filled, so 1004 is the lowest free id.
  await addCase(7, 1999);
  await fill(1000, 1003);
  expect(await nextLocalId()).toBe(1004);
  await fill(1004, 1004);
  await fill(1006, 1699);
  await fill(1701, 1998);
  // 1005, 1700 and 1999 were added as cases and the gaps between them filled, so each id from 1000
  // to 1999 is in use. The call must fail rather than return an id outside the range.
  await expect(nextLocalId()).rejects.toMatchObject({ number: 1078 });
});

test('replaces a header row with the downloaded one, unless the case has unsent changes', async () => {
  const procDateTime = packDate('2030-03-06 10:00');
  await addCase(7, 5001, { patient: 'mine', noSave: '*' });
  await addCase(7, 5002, { patient: 'old' });
  // The downloaded header claims to have unsent changes. That mark only has a meaning on the
  // device, so it must not be stored, and case 5002 ends with an empty noSave.
  const downloaded = { branchId: 1, patient: 'new', procDateTime, noSave: '*', updateDetail: 1 };
  await caseHeaders.saveMultiple(7, [
    { ...downloaded, id: 5001 },
    { ...downloaded, id: 5002, modifiedDate: '2030||01||01||00||00||00' },
  ]);
  expect(await caseHeaders.select(7)).toMatchObject([
    { id: 5001, patient: 'mine', noSave: '*' },
    {
      id: 5002,
      patient: 'new',
      noSave: '',
      modifiedDate: '2030||01||01||00||00||00',
      timestamp: new Date('2030-03-06T10:00').valueOf(),
    },
  ]);
  // The wish to load the details is dropped together with the rest of the header for the unsent
  // case 5001.
  expect(await column('SELECT id FROM caseHeaders WHERE updateDetail = 1')).toEqual([5002]);
});

test('stores a downloaded case completely or not at all, and never replaces unsent changes', async () => {
  await addCase(7, 5001, { po: 'old' });
  await caseHeaders.changeUpdateDetail(7, 5001, 1);
  const full = { id: 5001, branchId: 1, po: 'new', isConfirmed: 1 };
  // The steps run in this order, and the last one fails if the name is null. By then the full row
  // is written and the old kits are removed, so only a rollback can bring the old state back.
  const steps = (name: string | null) => [
    ...caseDetailFull.steps.save(7, full),
    ...assignedKits.steps.removeAll(7, 5001),
    ...assignedKits.steps.saveMultiple(7, 5001, [{ ...kit(1), name: name as string }]),
  ];
  const store = (name: string | null) => changeUnlessUnsent(7, [{ id: 5001, steps: steps(name) }]);
  // The error is returned in a list instead of being thrown. The header keeps updateDetail = 1, so
  // the case still counts as not downloaded.
  expect(await store(null)).toMatchObject([{ code: expect.anything() }]);
  expect(await column('SELECT id FROM caseHeaders WHERE updateDetail = 1')).toEqual([5001]);
  expect(await storedPO(7, 5001)).toBe('old');

  // The mark is deliberately not awaited: the store starts while the change is under way and must
  // still respect it. A check made before the steps, apart from their transaction, could miss the
  // mark.
  void caseHeaders.updateNoSave(7, 5001, 5001, '*');
  // A skipped case is not an error, so an empty list does not prove that the case was stored.
  expect(await store('Kit')).toEqual([]);
  expect(await storedPO(7, 5001)).toBe('old');

  await caseHeaders.updateNoSave(7, 5001, 5001, '');
  // Sets the flag again, so that the empty result below shows that storing the case has cleared
  // it.
  await caseHeaders.changeUpdateDetail(7, 5001, 1);
  expect(await store('Kit')).toEqual([]);
  expect(await column('SELECT id FROM caseHeaders WHERE updateDetail = 1')).toEqual([]);
  expect(await storedPO(7, 5001)).toBe('new');
});

test('tells the user if the device has no room for a downloaded case', async () => {
  // SQLite does not lower this limit below the current size of the database, so the effect is that
  // the file cannot grow. The five million characters of the notes then find no room.
  await executeNonQuery('customer', 'PRAGMA max_page_count = 1');
  const full = { id: 5001, branchId: 1, notes: 'x'.repeat(5_000_000) };
  const steps = caseDetailFull.steps.save(7, full);
  expect(await changeUnlessUnsent(7, [{ id: 5001, steps }])).toHaveLength(1);
  // Lifts the limit again, so that later writes to this database have room.
  await executeNonQuery('customer', 'PRAGMA max_page_count = 1000000');
  expect(alert).toHaveBeenCalledWith(expect.stringContaining('no room left'));
});

// Status 7 becomes 1 if the case has a product system or a kit named like "TEMP-4", also when the
// status arrives as text. The lower-case "temp-4" does not count, and status 6 is left as it is.
test.each([
  [7, '12||Knee||1||1', '', 1],
  ['7', '', '4||TEMP-4||1||1||1', 1],
  [7, '', '4||temp-4||1||1||1', 7],
  [6, '12||Knee||1||1', '4||TEMP-4||1||1||1', 6],
])(
  'stores status $3 for a downloaded case that has status %s, the systems "%s" and the kits "%s"',
  async (...row) => {
    const [caseStatusID, assignedProdSystems, assignedKits, expected] = row;
    await addCase(7, 5001, { caseStatusID });
    const values = { id: 5001, branchId: 1, caseStatusID, assignedProdSystems, assignedKits, isConfirmed: 1 };
    await caseDetailFull.save(7, values);
    // UNION ALL keeps equal values, so both tables must answer. A plain UNION would merge two
    // equal statuses into one row and hide a missing one.
    const statuses = 'SELECT caseStatusID FROM caseHeaders UNION ALL SELECT caseStatusID FROM caseDetailFull';
    expect(await column(statuses)).toEqual([expected, expected]);
    expect(await column('SELECT isLooseItemsTempKitEnabled FROM caseDetailFull')).toEqual([1]);
  },
);

test("changes the local id of an accepted case to the server's id, and replaces a downloaded copy of the case", async () => {
  await addCase(7, 1000, { notes: 'typed', patient: 'mine', manufacturerCaseNamedValue: '1000' });
  await addCase(7, 5001, { notes: '', patient: 'copy' });
  await addCase(8, 1000);
  await assignedKits.saveMultiple(7, 5001, [kit(1)]);
  // The texts record where a row came from: attention holds user and case, and the notes of the
  // unit hold the former case id. After the change of ids they tell a moved row from a replaced
  // one.
  for (const [userId, caseId] of [
    [7, 1000],
    [7, 5001],
    [8, 1000],
  ] as const) {
    await caseShippingInstructions.update(userId, caseId, { attention: `${userId} ${caseId}` });
    await executeNonQuery('customer', 'INSERT INTO usage (userId, caseId, notes) VALUES (?1, ?2, ?2)', [
      userId,
      caseId,
    ]);
  }
  const accepted = { formerId: 1000, caseId: 5001, notes: 'typed' };
  await caseSending.accept('north', 7, accepted, [], () => undefined);
  // The local row wins, so the patient is "mine" and not "copy". The notes are emptied because
  // they equal those in the accepted data, and the name that was the local id now shows the new
  // one.
  expect(await caseDetailFull.select(7, 5001)).toMatchObject({
    patient: 'mine',
    notes: '',
    manufacturerCaseNamedValue: '5001',
  });
  expect(await caseDetailFull.select(7, 1000)).toBeNull();
  // "7 5001" belonged to the downloaded copy and is gone, while "7 1000" has moved to the new id.
  // User 8 also has a local case 1000, which is another case and stays.
  expect(await column('SELECT attention FROM caseShippingInstructions ORDER BY userId')).toEqual([
    '7 1000',
    '8 1000',
  ]);
  expect(await column('SELECT notes FROM usage WHERE userId = 7 AND caseId = 5001')).toEqual(['1000']);
  // The kit was only stored with the copy, and the local case had none. It stays with the case,
  // unlike the shipping instructions and the unit of the copy.
  expect(await column('SELECT caseId FROM assignedKits')).toEqual([5001]);
});

test('changes only the edited columns, in each row of the case that has them', async () => {
  await addCase(7, 5001, { patient: 'Ann', po: 'A' });
  const procDateTime = packDate('2030-04-01 10:00');
  const edited = { procDateTime, po: 'B', sex: 'F' };
  await caseHeaders.update(7, 5001, edited);
  await caseDetailFull.updateById(7, 5001, edited);
  const timestamp = new Date('2030-04-01T10:00').valueOf();
  expect(await caseHeaders.select(7, 5001)).toMatchObject([{ timestamp, sex: 'F', patient: 'Ann' }]);
  expect(await caseDetailFull.select(7, 5001)).toMatchObject({ timestamp, po: 'B', patient: 'Ann' });
  // An empty set of changes is not ignored but fails in the database, so a caller must check that
  // there is something to change.
  await expect(caseHeaders.updateCustom(7, 5001, {})).rejects.toThrow('syntax');
  // The cast gets a key past the type check that is no column name. The call must fail instead of
  // running it as part of the statement.
  await expect(caseHeaders.updateCustom(7, 5001, { 'id = 1 --': 1 } as never)).rejects.toThrow('no column');
});

test('finds the cases between two times', async () => {
  const times = { 5001: '03-05 23:59', 5002: '03-06 00:00', 5003: '03-07 00:00', 5004: '03-07 00:01' };
  for (const [id, time] of Object.entries(times)) {
    await addCase(7, Number(id), { procDateTime: packDate(`2030-${time}`) });
  }
  // Both limits are included, and a date without a time means its midnight. 03-07 00:00 is
  // therefore found, but 03-07 00:01 is not.
  expect(await caseHeaders.selectOnlyId(7, '2030-03-06', '2030-03-07')).toEqual([5002, 5003]);
  expect(await caseHeaders.selectOnlyId(8, '2030-03-06', '2030-03-07')).toEqual([]);
});
