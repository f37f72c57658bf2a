import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CountedPlace } from '../../src/bl/counts/commits.ts';
import {
  type ClosedBatchChoice,
  getEntries,
  getWarehouseItems,
  getWarehouses,
  readNotes,
  removeById,
  removeByWarehouse,
  saveNewEntry,
  saveNotes,
  syncToServer,
} from '../../src/bl/counts/warehouseCount.ts';
import { unreadNotices } from '../../src/bl/unreadNotices.ts';
import { executeNonQuery } from '../../src/database/commands.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { warehouses } from '../../src/database/lists/warehouses.ts';
import { hasUnsentWork } from '../../src/database/renewTables.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { settings } from '../../src/database/settings/settings.ts';
import { column, emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

const trunk: CountedPlace = { kind: 'warehouse', id: 50_721, name: 'Trunk' };

const service = 'postInventoryCountWarehouse';

let company: Client;

const signIn = (userId: number, sessionId: string, customer = 'north') =>
  currentSession.save({ ...currentSession.select(), customer, userId, sessionId });

async function storeBatchSize(inventoryCountPostBatchSize: number): Promise<void> {
  const [branch] = company.company.sample.branchSettings;
  await settings.saveMultiple(1007, [{ ...branch, inventoryCountPostBatchSize }]);
}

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
  signIn(1007, 'S1007-1');
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  await storeBatchSize(3);
});

const scan = (...lots: readonly string[]) =>
  Promise.all(
    lots.map((lotCode) =>
      saveNewEntry(trunk.id, { articleNumber: '', catalog: 'A-1', lotCode, expirationDate: '' }),
    ),
  );

/** Returns the lots in the order of the scans, each with its value of `committedToServer`, such as "a:1 b:0". */
async function onDevice(): Promise<string> {
  const units = await getEntries(trunk.id, 100, 0);
  return units
    .reverse()
    .map(({ lotCode, committedToServer }) => `${lotCode}:${committedToServer}`)
    .join(' ');
}

/** Returns the lots on the server, one text for each batch. */
const onServer = () =>
  [...company.company.sample.countBatches.values()].map(({ lines }) =>
    lines.map((line) => line.split('||')[2]).join(' '),
  );

/** Returns the message to the user. */
const commit = async (choice: ClosedBatchChoice = 'cancel', onAccepted: () => unknown = () => undefined) =>
  (await syncToServer(trunk, async () => choice, onAccepted))?.message;

const posted = async () => (await company.requests()).filter((one) => one.service === service);

/** The messages after the next sign-in. */
const unread = async () => (await unreadNotices.read(currentSession.select())).map(({ text }) => text);
const unconfirmed =
  'Trunk: The server has not confirmed the whole count. To send the count, tap Commit on the count page.';

test('opens a batch with the first request, and sends the units in requests of limited size', async () => {
  await saveNewEntry(trunk.id, {
    articleNumber: '00012345600012',
    catalog: 'A-1',
    lotCode: 'a',
    expirationDate: '261200',
  });
  await scan('b', 'c', 'd');
  await saveNotes(trunk.id, 'Shelf "2"');
  const accepted = vi.fn();
  expect(await hasUnsentWork()).toBe(true);
  expect(await commit('cancel', accepted)).toBe('Inventory count sync to server: 4 (2002)');
  expect(await hasUnsentWork()).toBe(false);
  expect(accepted).toHaveBeenCalledTimes(2);
  expect(await onDevice()).toBe('a:1 b:1 c:1 d:1');
  expect(onServer()).toEqual(['a b c d']);
  const requests = (await posted()).map(({ parameters }) => parameters);
  const [id] = await column('SELECT min(id) FROM inventoryCountWarehouse');
  const [batchRow] = await column('SELECT id FROM inventoryCountBatch');
  const [batchId] = company.company.sample.countBatches.keys();
  const handheldBatchId = `S1007-1-${trunk.id}-${batchRow}`;
  expect(requests).toMatchObject([
    { batchId: '0', notes: '', handheldBatchId, inventoryScanDetail: [], accountSignatureName: '' },
    { batchId: String(batchId), notes: 'Shelf 2', handheldBatchId, accountSignatureName: 'undefined' },
    { batchId: String(batchId), notes: 'Shelf 2', handheldBatchId },
  ]);
  expect(requests[1]?.inventoryScanDetail?.[0]).toMatch(
    new RegExp(`^00012345600012\\|\\|A-1\\|\\|a\\|\\|S1007-1-${id}\\|\\|12002026\\|\\|[\\da-f-]{36}$`),
  );
  expect(requests[2]?.inventoryScanDetail?.[0]).toContain('||d||');
  expect(requests[2]?.inventoryScanDetail?.[0]).toContain('||null||');
  expect(await commit()).toBe('Nothing to commit. (2025)');
});

test('continues a batch and its notes until the server has all units', async () => {
  await scan('a', 'b', 'c', 'd');
  await saveNotes(trunk.id, 'Top shelf');
  await company.dev('reply', { service, times: 2 });
  await company.dev('reply', { service, body: null });
  expect(await commit()).toContain('2038');
  expect(await onDevice()).toBe('a:1 b:1 c:1 d:2');
  await scan('e');
  expect(await readNotes(trunk)).toEqual({ notes: 'Top shelf', isLocked: false });
  expect(await commit()).toContain(': 2 ');
  expect(onServer()).toEqual(['a b c d e']);
  expect(await readNotes(trunk)).toMatchObject({ isLocked: true });

  await scan('f');
  expect(await onDevice()).toBe('f:0');
  expect(await readNotes(trunk)).toEqual({ notes: '', isLocked: false });
  await commit();
  expect(onServer()).toEqual(['a b c d e', 'f']);
  const names = (await posted()).map(({ parameters }) => parameters.handheldBatchId);
  expect(new Set(names).size).toBe(2);
});

test('adds a unit whose answer was lost only once on the server, even if it is sent into another batch', async () => {
  await scan('a', 'b');
  await company.dev('reply', { service });
  await company.dev('reply', { service, drop: 'after' });
  expect(await commit()).toContain('2038');
  expect(await onDevice()).toBe('a:2 b:2');
  await scan('c');
  await company.dev('reply', { service: 'getInventoryCountStatus', body: { status: 3, createdDate: '' } });
  expect(await commit('new')).toContain(': 3 ');
  expect(await onDevice()).toBe('a:1 b:1 c:1');
  expect(onServer()).toEqual(['a b', 'c']);
  const [, first, , second] = (await posted()).map(({ parameters }) => parameters.inventoryScanDetail);
  expect(second?.slice(0, 2)).toEqual(first);
});

test.each([
  ['new', 'b:1', ['a', 'b']],
  ['append', 'a:1 b:1', ['a b']],
  ['cancel', 'a:1 b:2', ['a']],
] as const)(
  'sends the remaining units as the user chooses if the server has closed the batch: "%s"',
  async (choice, device, server) => {
    await storeBatchSize(1);
    await scan('a', 'b');
    await company.dev('reply', { service, times: 2 });
    await company.dev('reply', { service, body: { faultstring: 'Busy' } });
    await commit();
    await saveNotes(trunk.id, 'For b');
    const body = { status: 3, createdDate: '2030-05-01T10:00:00Z' };
    await company.dev('reply', { service: 'getInventoryCountStatus', body });
    const ask = vi.fn(async () => choice);
    const notice = await syncToServer(trunk, ask, () => undefined);
    expect(ask).toHaveBeenCalledExactlyOnceWith(body.createdDate);
    expect(notice?.text).toBe(choice === 'cancel' ? undefined : 'Inventory count sync to server: 1');
    expect([await onDevice(), onServer()]).toEqual([device, server]);
    expect(await readNotes(trunk)).toMatchObject({ notes: 'For b' });
  },
);

test('accepts scans during a commit, and sends them with the next one', async () => {
  await scan('a', 'b', 'c', 'd');
  const meanwhile: Promise<unknown>[] = [];
  const text = await commit('cancel', () => {
    if (meanwhile.length === 0) meanwhile.push(commit(), scan('late'));
  });
  expect(text).toContain(': 4 ');
  expect(await Promise.all(meanwhile)).toMatchObject([undefined, [undefined]]);
  expect(await onDevice()).toBe('a:1 b:1 c:1 d:1 late:0');
  await commit();
  expect(onServer()).toEqual(['a b c d late']);
});

test.each([
  ['another user of the customer', 'north', ': 4 ', 'a:1 b:1 c:1 d:1'],
  ['a user of another customer', 'west', '2038', 'a:1 b:1 c:1 d:0'],
])(
  'never commits units for the wrong user if %s signs in during a commit',
  async (_, customer, text, device) => {
    await scan('a', 'b', 'c', 'd');
    const result = await commit('cancel', () => {
      signIn(1008, 'S1008-1', customer);
      void createCustomer(customer);
    });
    expect(result).toContain(text);
    signIn(1007, 'S1007-2');
    await createCustomer('north');
    expect(await onDevice()).toBe(device);
    expect(await unread()).toEqual(text === '2038' ? [unconfirmed] : []);
    await commit();
    expect(onServer()).toEqual(['a b c d']);
  },
);

test.each([1, 3])(
  'sends no units of another customer if the status of the batch arrives late (status %i)',
  async (status) => {
    await storeBatchSize(1);
    await scan('a', 'b');
    await company.dev('reply', { service, times: 2 });
    await company.dev('reply', { service, body: null });
    await commit();
    const before = (await posted()).length;
    const body = { status, createdDate: '2030-05-01T10:00:00Z' };
    await company.dev('reply', { service: 'getInventoryCountStatus', body, delay: 0.2 });
    const ask = vi.fn(async () => 'new' as const);
    const late = syncToServer(trunk, ask, () => undefined);
    await vi.waitFor(
      async () => expect((await company.requests()).at(-1)?.service).toBe('getInventoryCountStatus'),
      10_000,
    );
    signIn(1007, 'S1007-9', 'west');
    await createCustomer('west');
    await storeBatchSize(3);
    await removeByWarehouse(trunk.id);
    await scan('theirs');
    expect((await late)?.number).toBe(2038);
    expect([ask.mock.calls.length, (await posted()).length, await onDevice()]).toEqual([
      0,
      before,
      'theirs:0',
    ]);
  },
);

test.each([
  ['the device works off line', () => setUp.set({ ...defaultPreferences, appMode: 'offLine' }), 2],
  ['no settings are stored', () => executeNonQuery('customer', 'DELETE FROM settings'), 0],
  ['the batch gets no number', () => company.dev('reply', { service, body: { count: 0, batchId: 0 } }), 2],
])('commits nothing and tells the user if %s', async (_, prepare, mark) => {
  await scan('a');
  await prepare();
  expect(await commit()).toContain('2038');
  expect(await onDevice()).toBe(`a:${mark}`);
});

test.each([
  ['the first commit', false],
  ['a commit that continues a batch', true],
])('asks the user to sign in again if the session has ended before %s', async (_, hasBatch) => {
  await scan('a');
  if (hasBatch) {
    await company.dev('reply', { service });
    await company.dev('reply', { service, status: 500 });
    await commit();
  }
  for (const ended of [service, 'getInventoryCountStatus', 'getCaseStatusCodes'])
    await company.dev('reply', { service: ended, body: { faultstring: 'Session' }, times: 50 });
  expect(await commit()).toContain('sign in again');
  const late = commit();
  signIn(1007, 'S1007-2');
  expect(await late).toContain('2038');
  await company.dev('reset');
  expect(await commit()).toContain(': 1 ');
});

test.each<[string, prepare: () => unknown, messages: string[]]>([
  ['confirmed', () => undefined, []],
  ['not answered', () => company.dev('reply', { service, drop: 'after' }), [unconfirmed]],
  [
    'confirmed in part',
    () => company.dev('reply', { service, body: { count: 1, batchId: 5 } }),
    [unconfirmed],
  ],
  ['cancelled', () => company.dev('reply', { service: 'getInventoryCountStatus', body: { status: 3 } }), []],
])(
  'reports a count at the next sign-in only if it may be incomplete on the server: a count that was %s',
  async (_, prepare, messages) => {
    await scan('a', 'b');
    await company.dev('reply', { service });
    await company.dev('reply', { service, status: 500 });
    await commit();
    expect(await unread()).toEqual([unconfirmed]);
    await prepare();
    const duringCommit = vi.fn(unread);
    const { fetch } = globalThis;
    vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
      await duringCommit();
      return fetch(...request);
    });
    await commit();
    await expect(duringCommit.mock.results[0]?.value).resolves.toEqual([]);
    expect(await unread()).toEqual(messages);
    await removeByWarehouse(trunk.id);
    expect(await unread()).toEqual([]);
  },
);

test('still reports an unconfirmed count after the user has committed another place with the same name', async () => {
  const unit = { articleNumber: '', catalog: 'A-1', lotCode: 'a', expirationDate: '' };
  const places = [trunk, { ...trunk, id: 50_722 }];
  await company.dev('reply', { service, status: 500, times: 2 });
  for (const place of places) {
    await saveNewEntry(place.id, unit);
    await syncToServer(place, async () => 'cancel', vi.fn());
  }
  expect(await unread()).toEqual([unconfirmed, unconfirmed]);
  await commit();
  expect(await unread()).toEqual([unconfirmed]);
});

test('keeps the units for the next commit if the server has counted too few, or the batch size is 0', async () => {
  await scan('a', 'b');
  await company.dev('reply', { service });
  await company.dev('reply', { service, body: { count: 1, batchId: 5 } });
  expect(await commit()).toMatch(/: 0\n.*: 2\./);
  await storeBatchSize(0);
  expect(await commit()).toMatch(/: 0\n.*: 2\./);
  expect(await onDevice()).toBe('a:0 b:0');
  expect(await posted()).toHaveLength(2);
});

test('opens a new batch if the only unit of the last batch was deleted', async () => {
  await scan('a');
  await commit();
  const [unit] = await getEntries(trunk.id, 1, 0);
  await removeById(unit?.id ?? 0);
  await scan('b');
  await commit();
  expect(onServer()).toEqual(['a', 'b']);
});

test('deletes the notes of a count when the user deletes its last unit', async () => {
  await scan('a', 'b');
  await saveNotes(trunk.id, 'Top shelf');
  for (const notes of ['Top shelf', '']) {
    const [unit] = await getEntries(trunk.id, 1, 0);
    await removeById(unit?.id ?? 0);
    expect(await readNotes(trunk)).toMatchObject({ notes });
  }
});

test.each([
  ['received', {}, { committedToServer: 1, wasSent: 1 }],
  ['lost', { drop: 'after' }, { committedToServer: 2, wasSent: 1 }],
])('remembers that the server may have a unit if the answer to its commit was %s', async (_, reply, unit) => {
  await scan('a');
  setUp.set({ ...defaultPreferences, appMode: 'offLine' });
  await commit().catch(() => undefined);
  expect(await getEntries(trunk.id, 1, 0)).toMatchObject([{ committedToServer: 2, wasSent: 0 }]);
  expect(await getWarehouseItems(trunk.id)).toEqual({ count: 1, unsent: 1, unanswered: 0 });
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  await company.dev('reply', { service });
  await company.dev('reply', { service, ...reply });
  await commit();
  expect(await getEntries(trunk.id, 1, 0)).toMatchObject([unit]);
  const isUnanswered = Number('drop' in reply);
  expect(await getWarehouseItems(trunk.id)).toMatchObject({ unsent: isUnanswered, unanswered: isUnanswered });
});

test('lists a warehouse until its units are sent, even if the server no longer lists it', async () => {
  const row = {
    replAddresses: '',
    shipAddresses: '',
    subInventoryLocationNum: '',
    salesRepId: 1,
    branchId: 1,
  };
  const listed = {
    ...row,
    id: trunk.id,
    name: 'Trunk',
    includeInAudit: 1,
    warehouseTypeId: 3,
    branchName: '',
  };
  await warehouses.replaceAll(1007, [listed]);
  await scan('a');
  expect(await getWarehouses()).toHaveLength(1);
  await warehouses.replaceAll(1007, []);
  await scan('b');
  expect(await getWarehouses()).toEqual([{ id: trunk.id, name: 'Trunk' }]);
  await commit();
  expect(await getWarehouses()).toEqual([]);
});

test('deletes a single unit, or all units together with their batch', async () => {
  await scan('a', 'b');
  await commit();
  const [newest] = await getEntries(trunk.id, 1, 0);
  await removeById(newest?.id ?? 0);
  expect(await getWarehouseItems(trunk.id)).toEqual({ count: 1, unsent: 0, unanswered: 0 });
  await removeByWarehouse(trunk.id);
  expect(await column('SELECT count(*) FROM inventoryCountBatch')).toEqual([0]);
  await scan('c');
  await commit();
  expect(onServer()).toEqual(['a b', 'c']);
});
