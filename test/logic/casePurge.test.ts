import dayjs from 'dayjs';
import { beforeEach, expect, test } from 'vitest';
import { casePurge } from '../../src/bl/sync/casePurge.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { callEngine } from '../../src/database/connection.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';

const me = 7;
const today = dayjs().startOf('day');
const at = (days: number, minutes = 0) => today.add(days, 'day').add(minutes, 'minute').valueOf();

/** A case with one kit of one item; the kit's item has the kit's id. */
async function store(id: number, timestamp: number, kitId: number, noSave = '', userId = me): Promise<void> {
  const run = (sql: string, ...values: (number | string)[]) => executeNonQuery('customer', sql, values);
  await run(
    "INSERT INTO caseHeaders (userId, id, timestamp, noSave, modifiedDate, branchId) VALUES (?, ?, ?, ?, '', 1)",
    ...[userId, id, timestamp, noSave],
  );
  await run(
    'INSERT INTO caseDetailFull (userId, id, timestamp, branchId) VALUES (?, ?, ?, 1)',
    userId,
    id,
    timestamp,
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
  await callEngine('removeFile', 'north');
  await createCustomer('north');
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: me });
});

test('the window keeps whole days, unsent cases, and the items of a kit that is needed again', async () => {
  setUp.set({ ...defaultPreferences, caseRangeStart: 1, caseRangeEnd: 2 });
  await store(2001, at(-1) - 1, 51);
  await store(2002, at(-1), 52);
  await store(2003, at(2, 23 * 60 + 59), 53);
  await store(2004, at(3), 54);
  await store(2005, at(9), 55, '*');
  await store(1500, at(9), 56);
  // Kit 52 also goes to a case of next week.
  await store(2006, at(7), 52);
  // Another user of the device looks after his own cases.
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
