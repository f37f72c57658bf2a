import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CountedPlace } from '../../src/bl/counts/commits.ts';
import {
  getEntries,
  getQuantity,
  removeById,
  saveNewEntry,
  syncToServer,
  updateEntryIn,
} from '../../src/bl/counts/locationCount.ts';
import { unreadNotices } from '../../src/bl/unreadNotices.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { settings } from '../../src/database/settings/settings.ts';
import { emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

const hospital: CountedPlace = { kind: 'hospital', id: 2001, name: 'Northfield' };
const service = 'postCycleCount';

let company: Client;

beforeAll(async () => {
  company = await openCompany();
});
afterAll(() => {
  vi.unstubAllGlobals();
  return company.close();
});
beforeEach(async () => {
  await company.dev('reset');
  await emptyTables();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 1007, sessionId: 'S1007-1' });
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  const [branch] = company.company.sample.branchSettings;
  await settings.saveMultiple(1007, [{ ...branch, inventoryCountPostBatchSize: 2 }]);
});

const item = (lotCode: string) => ({ catalog: 'A-1', lotCode });
const scan = (...lots: readonly string[]) =>
  Promise.all(lots.map((lot) => saveNewEntry(hospital.id, item(lot))));

/** Returns the message to the user. */
const commit = async (onAccepted: () => unknown = () => undefined) =>
  (await syncToServer(hospital, onAccepted))?.message;

/** Returns the lots in the order of the scans, each with its value of `committedToServer`, such as "a:1 b:0". */
async function onDevice(): Promise<string> {
  const units = await getEntries(hospital.id, 100, 0);
  return units
    .reverse()
    .map(({ lotCode, committedToServer }) => `${lotCode}:${committedToServer}`)
    .join(' ');
}

const posted = async () =>
  (await company.requests())
    .filter((request) => request.service === service)
    .map(({ parameters }) => [...(parameters.cycleCountDetail ?? [])].join(' '));

test('sends quantities, and marks only the units of accepted requests as sent', async () => {
  await scan('c', 'a', 'b', 'a');
  await company.dev('reply', { service });
  await company.dev('reply', { service, body: 0 });
  expect(await commit(() => void scan('a'))).toContain('2039');
  expect(await onDevice()).toBe('c:2 a:1 b:1 a:1 a:2');
  const unread = () => unreadNotices.read(currentSession.select());
  expect(await unread()).toMatchObject([{ text: expect.stringContaining('Northfield: The server has not') }]);
  expect(await commit()).toBe('Inventory count sync to server: 2 (2002)');
  expect(await unread()).toEqual([]);
  expect(await posted()).toEqual(['A-1||a||2 A-1||b||1', 'A-1||c||1', 'A-1||a||1 A-1||c||1']);
});

test('keeps the units unsent if the server accepts fewer lines than it has received', async () => {
  await scan('a', 'b');
  await company.dev('reply', { service, body: 1 });
  expect(await commit()).toMatch(/: 0\n.*: 2\./);
  expect(await onDevice()).toBe('a:0 b:0');
});

test('does not mark the units of another customer if an answer arrives late', async () => {
  await scan('a');
  const [sent] = await getEntries(hospital.id, 1, 0);
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    const reply = await fetch(...request);
    await createCustomer('west');
    await scan('b');
    await executeNonQuery('customer', 'UPDATE inventoryCount SET rowid = ?', [sent?.id]);
    return reply;
  });
  expect(await commit()).toContain('2038');
  expect(await onDevice()).toBe('b:0');
});

test('an edit replaces all units of an item and lot, or none of them if the edit fails', async () => {
  await scan('a', 'b', 'a');
  expect(await getQuantity(hospital.id, item('a'))).toBe(2);
  await executeNonQuery(
    'customer',
    `CREATE TRIGGER full BEFORE INSERT ON inventoryCount WHEN (SELECT count(*) FROM inventoryCount) = 2
     BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  const edit = (quantity: number) => updateEntryIn(hospital.id, item('a'), item('c'), quantity);
  await expect(edit(3)).rejects.toThrow('full');
  await executeNonQuery('customer', 'DROP TRIGGER full');
  expect(await onDevice()).toBe('a:0 b:0 a:0');
  await edit(3);
  expect(await onDevice()).toBe('b:0 c:0 c:0 c:0');
  const [newest] = await getEntries(hospital.id, 1, 0);
  await removeById(newest?.id ?? 0);
  expect(await onDevice()).toBe('b:0 c:0 c:0');
});
