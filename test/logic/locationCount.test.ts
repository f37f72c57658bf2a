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

/** Gives what the user reads. */
const commit = async (onAccepted: () => unknown = () => undefined) =>
  (await syncToServer(hospital, onAccepted))?.message;

/** Lots and marks, the first scan first. */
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

test('the server gets quantities, and only what a confirmed request held is marked', async () => {
  await scan('c', 'a', 'b', 'a');
  await company.dev('reply', { service });
  await company.dev('reply', { service, body: 0 });
  expect(await commit(() => void scan('a'))).toContain('2039');
  expect(await onDevice()).toBe('c:2 a:1 b:1 a:1 a:2');
  expect(await commit()).toBe('Inventory count sync to server: 2 (2002)');
  expect(await posted()).toEqual(['A-1||a||2 A-1||b||1', 'A-1||c||1', 'A-1||a||1 A-1||c||1']);
});

test('units stay to be sent while the server confirms fewer lines than it got', async () => {
  await scan('a', 'b');
  await company.dev('reply', { service, body: 1 });
  expect(await commit()).toMatch(/: 0\n.*: 2\./);
  expect(await onDevice()).toBe('a:0 b:0');
});

test('an answer that comes when somebody of another customer has signed in marks none of his units', async () => {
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

test('an edit replaces all units of the item and lot, or none', async () => {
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
