import dayjs from 'dayjs';
import { beforeEach, expect, test, vi } from 'vitest';
import { currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { casePurge } from '../../src/bl/sync/casePurge.ts';
import { packDate } from '../../src/core/dates.ts';
import { caseEntries } from '../../src/database/case/caseEntries.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { callEngine } from '../../src/database/connection.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { caseWindow } from '../../src/synchronization/case/caseWindow.ts';
import { removeUnlisted } from '../../src/synchronization/case/removeUnlisted.ts';
import { addCase } from './caseSample.ts';

/** The afternoon in Tokyo. No country changes its clocks around this day. */
const now = new Date('2026-05-12T05:00Z');
vi.useFakeTimers({ toFake: ['Date'], now });

const me = 7;
const today = dayjs().startOf('day');
const at = (days: number, minutes = 0) => packDate(today.add(days, 'day').add(minutes, 'minute'));

/** Stores a case with one kit. The item in the kit has the same id as the kit. */
async function store(
  id: number,
  procDateTime: string,
  kitId: number,
  noSave = '',
  userId = me,
): Promise<void> {
  const run = (sql: string, ...values: (number | string)[]) => executeNonQuery('customer', sql, values);
  await run(
    "INSERT INTO caseHeaders (userId, id, procDateTime, noSave, modifiedDate, branchId) VALUES (?, ?, ?, ?, '', 1)",
    ...[userId, id, procDateTime, noSave],
  );
  await run(
    'INSERT INTO caseDetailFull (userId, id, procDateTime, branchId) VALUES (?, ?, ?, 1)',
    userId,
    id,
    procDateTime,
  );
  await run("INSERT INTO assignedKits (userId, caseId, id, name) VALUES (?, ?, ?, 'kit')", userId, id, kitId);
  await run('INSERT OR REPLACE INTO kitItems (userId, id, kitId) VALUES (?, ?, ?)', userId, kitId, kitId);
}

async function ids(sql: string): Promise<unknown[]> {
  return (await executeReader('customer', `${sql} ORDER BY id`)).map(({ id }) => id);
}

async function remaining() {
  return {
    headers: await ids('SELECT id FROM caseHeaders'),
    details: await ids('SELECT id FROM caseDetailFull'),
    kits: await ids('SELECT caseId AS id FROM assignedKits'),
    items: await ids('SELECT kitId AS id FROM kitItems'),
  };
}

beforeEach(async () => {
  vi.setSystemTime(now);
  await callEngine('removeFile', 'north');
  await createCustomer('north');
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: me });
});

test('keeps the cases of the chosen days and unsent cases, with the items of their kits', async () => {
  setUp.set({ ...defaultPreferences, caseRangeStart: 1, caseRangeEnd: 2 });
  await store(2001, at(-1, -1), 51);
  await store(2002, at(-1), 52);
  await store(2003, at(2, 23 * 60 + 59), 53);
  await store(2004, at(3), 54);
  await store(2005, at(9), 55, '*');
  await store(1500, at(9), 56);
  // Kit 52 is also assigned to this case of next week, which is deleted.
  await store(2006, at(7), 52);
  // The cases of another user are not deleted.
  await store(2007, at(7), 57, '', 8);

  await casePurge.removeOldCases();
  const cases = [1500, 2002, 2003, 2005, 2007];
  expect(await remaining()).toEqual({
    headers: cases,
    details: cases,
    kits: cases,
    items: [52, 53, 55, 56, 57],
  });
});

test("keeps last night's cases until noon, and cases with unsaved entries until the entries are saved", async () => {
  setUp.set(defaultPreferences);
  await store(2001, at(0, 22 * 60), 51);
  await store(2002, at(0, 23 * 60), 52);
  await caseEntries.save(me, 2002, '{}');
  const purgeAt = async (hour: number) => {
    vi.setSystemTime(today.add(1, 'day').add(hour, 'hour').toDate());
    await casePurge.removeOldCases();
    return (await remaining()).headers;
  };
  expect(await purgeAt(0.1)).toEqual([2001, 2002]);
  expect(await purgeAt(12)).toEqual([2002]);
  await caseEntries.remove(me, 2002);
  expect(await purgeAt(12)).toEqual([]);
});

test('keeps a case that is opened while a deletion waits, and refuses to mark a case that was deleted', async () => {
  setUp.set(defaultPreferences);
  for (const id of [2001, 2002, 2003]) await store(id, at(9), id);
  const deletions = [removeUnlisted('north', me, [2001, 2002], [2003]), casePurge.removeOldCases()];
  currentCase.set({ id: 2001 } as OpenCase);
  await Promise.all(deletions);
  const left = [2001];
  expect(await remaining()).toEqual({ headers: left, details: left, kits: left, items: left });

  currentCase.close();
  await caseHeaders.updateNoSave(me, 2001, 2001, '*');
  await expect(caseHeaders.updateNoSave(me, 2002, 2002, '*')).rejects.toThrow(
    'Case 2002 is not on this device.',
  );
});

test("keeps and lists today's cases after the device has changed its time zone", async () => {
  setUp.set(defaultPreferences);
  const zone = process.env.TZ;
  try {
    process.env.TZ = 'Asia/Tokyo';
    const afternoon = dayjs().startOf('day').add(16, 'hour');
    const [procDateTime, yesterday] = [afternoon, afternoon.subtract(1, 'day')].map((time) => packDate(time));
    process.env.TZ = 'America/New_York';
    await addCase(me, 2001, { procDateTime });
    await addCase(me, 2002, { procDateTime: yesterday });
    process.env.TZ = 'Asia/Tokyo';
    const { start, end } = caseWindow();
    const listed = await caseHeaders.selectFilter(me, 'C_procDateTime', 'all', '', start, end);
    expect(listed.map(({ id }) => id)).toEqual([2001]);
    await casePurge.removeOldCases();
    expect((await remaining()).headers).toEqual([2001]);
  } finally {
    if (zone === undefined) delete process.env.TZ;
    else process.env.TZ = zone;
  }
});
