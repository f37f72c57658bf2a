import { beforeEach, expect, test, vi } from 'vitest';
import { errorAlert } from '../../src/core/dialogs.ts';
import { version } from '../../src/core/version.ts';
import { clearDatabase } from '../../src/database/clearing.ts';
import { executeNonQuery, executeReader } from '../../src/database/commands.ts';
import { callEngine } from '../../src/database/connection.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { DatabaseError } from '../../src/database/DatabaseError.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { customers } from '../../src/database/session/customers.ts';
import { newVersion } from '../../src/database/session/newVersion.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { startDatabases } from '../../src/database/start.ts';
import type { unsentByItself } from '../../src/database/unsentCases.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { addCase, column } from './caseSample.ts';

vi.mock(import('../../src/core/dialogs.ts'), () => ({
  alert: vi.fn(async () => true),
  errorAlert: vi.fn(async () => true),
}));
vi.mock(import('../../src/database/connection.ts'), async (load) => {
  const connection = await load();
  return { ...connection, callEngine: vi.fn(connection.callEngine) as never };
});

const engine = vi.mocked(callEngine);
const storedVersions = () => executeReader('default', 'SELECT version FROM appversion');
const addNote = (noteId: number, caseId: number) =>
  executeNonQuery('customer', 'INSERT INTO caseNotes (userId, noteId, caseId) VALUES (7, ?, ?)', [
    noteId,
    caseId,
  ]);
const notes = async () => (await executeReader('customer', 'SELECT noteId FROM caseNotes')).length;

/** Makes the next `times` statements that contain `text` fail. */
function failStatements(text: string, times: number): void {
  const real = engine.getMockImplementation() as typeof callEngine;
  let left = times;
  engine.mockImplementation((async (method: 'run', ...values: Parameters<typeof engine>) => {
    if (left > 0 && String(values[1]).includes(text)) {
      left--;
      throw new DatabaseError('disk I/O error', 10);
    }
    return real(method, ...(values as never as ['default', string, []]));
  }) as never);
}

/** Prepares a device on which this app version has run, with one note for the selected customer. */
beforeEach(async () => {
  await startDatabases();
  await clearDatabase();
  await startDatabases();
  customers.selected('north-east');
  await createCustomer('north-east');
  await addNote(1, 5000);
  vi.mocked(errorAlert).mockClear();
});

test('keeps the data if they are from this app version, and opens the database of the selected customer', async () => {
  await callEngine('openFile', 'customer', 'other');
  expect(await startDatabases()).toBe('ready');
  expect(await notes()).toBe(1);
});

test.each([
  ['another app version', "UPDATE appversion SET version = '24.11.0'"],
  ['no app version', 'DELETE FROM appversion'],
  ['no table for the app version', 'DROP TABLE appversion'],
])(
  'deletes all data except the customers, the app mode and the owed sign-outs if the device stores %s',
  async (_, change) => {
    await customers.save('north-east');
    setUp.set({ ...defaultPreferences, caseDownloads: 'all', appMode: 'offLine' });
    localEntries.setItem('owedSignOutnorth', 'https://id.example/');
    await executeNonQuery('default', change);
    expect(await startDatabases()).toBe('wiped');
    expect(await storedVersions()).toEqual([{ version }]);
    expect(newVersion.isWithoutUser()).toBe(change.startsWith('UPDATE'));
    localEntries.removeItem('newVersion');
    expect(localEntries.keys()).toEqual(['owedSignOutnorth', 'setUp']);
    expect(setUp.get()).toEqual({ ...defaultPreferences, appMode: 'offLine' });
    expect(await callEngine('fileNames')).toEqual(['Trelvo']);
    expect(await customers.select()).toContainEqual({ customer: 'north-east' });
    await createCustomer('north-east');
    expect(await notes()).toBe(0);
  },
);

test.each([
  [1, 'ready'],
  [2, 'unreadable'],
])('keeps the data if the app version cannot be read (failed attempts: %i)', async (times, outcome) => {
  failStatements('appversion', times);
  expect(await startDatabases()).toBe(outcome);
  expect(await storedVersions()).toEqual([{ version }]);
  expect(await notes()).toBe(1);
});

const unfinishedLists = (columns: string) => `CREATE TABLE unfinishedLists (${columns})`;

test.each([
  ['an additional column', 'wiped', ["ALTER TABLE caseNotes ADD COLUMN colour TEXT DEFAULT ''"]],
  ['a different index', 'wiped', ['DROP INDEX usageByCase', 'CREATE INDEX usageByCase ON usage (caseId)']],
  [
    'a different version of a table that is created only when needed',
    'wiped',
    [unfinishedLists('userId INTEGER')],
  ],
  [
    'different spaces and comments in a table definition',
    'ready',
    [
      unfinishedLists(`userId INTEGER NOT NULL, list TEXT NOT NULL, -- its table
        total TEXT, begun INTEGER NOT NULL, lastOldRow INTEGER NOT NULL, /* from 1 */
        batchDue INTEGER NOT NULL, PRIMARY KEY (userId,list)`),
    ],
  ],
  [
    'a missing table and a missing index',
    'ready',
    ['DROP TABLE caseShipmentTracking', 'DROP INDEX usageByCase'],
  ],
])('if a database of the same app version has %s, the start reports "%s"', async (_, outcome, changes) => {
  for (const sql of changes) await executeNonQuery('customer', sql);
  customers.selected('west');
  await createCustomer('west');
  expect(await startDatabases()).toBe(outcome);
  expect(await startDatabases()).toBe('ready');
});

test('checks the tables of all customers only at the first start of a build', async () => {
  customers.selected('west');
  await createCustomer('west');
  const filesOpened = async () => {
    engine.mockClear();
    expect(await startDatabases()).toBe('ready');
    const opened = engine.mock.calls.filter(([method, name]) => method === 'openFile' && name === 'customer');
    return new Set(opened.map(([, , file]) => file));
  };
  expect(await filesOpened()).toEqual(new Set(['north_east', 'west']));
  expect(await filesOpened()).toEqual(new Set(['west']));

  localEntries.setItem('checkedTables', 'of another build');
  await executeNonQuery('customer', 'ALTER TABLE caseNotes ADD COLUMN colour TEXT');
  expect(await startDatabases()).toBe('wiped');
});

/** Changes the tables as if another app version had created them. */
async function makeTablesOld(): Promise<void> {
  await executeNonQuery('customer', 'ALTER TABLE caseHeaders ADD COLUMN colour TEXT');
  await executeNonQuery('customer', 'ALTER TABLE caseHeaders DROP COLUMN imageCount');
  await executeNonQuery('customer', 'DROP TABLE caseInventoryItems');
}

test.each(['24.11.0', version])(
  'an update from version %s keeps the unsent work of all customers and users in the new tables',
  async (old) => {
    await addCase(7, 1000, { patient: 'new' });
    await addCase(8, 5001, { patient: 'changed', noSave: '*' });
    await addCase(7, 5001, { patient: 'sent' });
    await addNote(2, 1000);
    await makeTablesOld();
    await createCustomer('west');
    const count = 'INSERT INTO inventoryCount (userId, hospitalID, committedToServer) VALUES (7, 1, ?)';
    for (const committedToServer of [0, 1]) await executeNonQuery('customer', count, [committedToServer]);
    await executeNonQuery('default', 'UPDATE appversion SET version = ?', [old]);

    failStatements('INSERT INTO caseDetailFull', 1);
    expect(await startDatabases()).toBe('unreadable');
    expect(await startDatabases()).toBe('wiped');
    expect(await startDatabases()).toBe('ready');
    await createCustomer('north-east');
    const headers = 'SELECT id, patient, imageCount FROM caseHeaders ORDER BY id';
    expect(await executeReader('customer', headers)).toEqual([
      { id: 1000, patient: 'new', imageCount: 0 },
      { id: 5001, patient: 'changed', imageCount: 0 },
    ]);
    expect(await column('SELECT userId FROM caseDetailFull ORDER BY id')).toEqual([7, 8]);
    expect(await column('SELECT noteId FROM caseNotes')).toEqual([2]);
    expect(await column('SELECT count(*) FROM caseInventoryItems')).toEqual([0]);
    expect(await column("SELECT name FROM sqlite_schema WHERE substr(name, 1, 5) = 'kept_'")).toEqual([]);
    expect(await column("SELECT tbl_name FROM sqlite_schema WHERE name = 'usageByCase'")).toEqual(['usage']);
    await createCustomer('west');
    expect(await column('SELECT committedToServer FROM inventoryCount')).toEqual([0]);
    expect(errorAlert).not.toHaveBeenCalled();
  },
);

const onlyWork: Record<keyof typeof unsentByItself, string> = {
  caseHeaders: "(userId, id, modifiedDate, branchId, noSave) VALUES (7, 5001, '', 1, '*')",
  waitingPhotos: "(userId, caseId, picture, thumbnail, size) VALUES (7, 5001, '', '', 0)",
  caseEntries: "(userId, caseId, entries) VALUES (7, 0, '{}')",
  unfinishedPages: "(userId, names) VALUES (7, 'Signature')",
  unreadNotices: "(userId, caseId, text) VALUES (7, 5001, 'Not sent')",
  preferenceWishes: "(userId, caseId, createPreference, newPreferenceName) VALUES (7, 5001, 'All', 'Knee')",
  loanerBankRequest: '(userId, caseId, branchId) VALUES (7, 5001, 1)',
  inventoryCount: '(userId, hospitalID) VALUES (7, 1)',
  inventoryCountWarehouse: '(userId, warehouseID) VALUES (7, 1)',
};

test.each(Object.entries(onlyWork))(
  'an update keeps an unsent row of %s even if no other table has unsent work',
  async (table, row) => {
    await executeNonQuery('customer', `INSERT INTO ${table} ${row}`);
    await executeNonQuery('default', "UPDATE appversion SET version = '24.11.0'");
    expect(await startDatabases()).toBe('wiped');
    await createCustomer('north-east');
    expect(await column(`SELECT count(*) FROM ${table}`)).toEqual([1]);
  },
);

test('keeps all rows when a customer is opened, or only unsent rows if another version made the tables', async () => {
  await createCustomer('north-east');
  expect(await notes()).toBe(1);
  localEntries.setItem('north_eastVersionSchema', '24.11.0');
  await addNote(2, 1000);
  await addCase(7, 1000);
  void createCustomer('north-east');
  expect(await column('SELECT noteId FROM caseNotes')).toEqual([2]);
});

test('creates the tables at the next opening if the first attempt has failed', async () => {
  failStatements('TABLE IF NOT EXISTS usage', 1);
  await createCustomer('south');
  expect(errorAlert).toHaveBeenCalledExactlyOnceWith(1014, 'disk I/O error');
  await createCustomer('south');
  expect(await notes()).toBe(0);
  expect(errorAlert).toHaveBeenCalledOnce();
});

test('an update of the app keeps the unsent rows of every table and deletes all others', async () => {
  const insert = (table: string, row: Record<string, string | number>) =>
    executeNonQuery(
      'customer',
      `INSERT INTO ${table} (userId, ${Object.keys(row)}) VALUES (7, ${Object.keys(row).map(() => '?')})`,
      Object.values(row),
    );
  const unsentCases = [1000, 1999, 5001];
  const sentCases = [999, 2000, 5002];
  for (const id of [...unsentCases, ...sentCases]) {
    await insert('caseHeaders', { id, noSave: id === 5001 ? '*' : '', modifiedDate: '', branchId: 1 });
    await insert('caseDetailFull', { id, branchId: 1 });
    await insert('caseShippingInstructions', { id });
    await insert('usage', { caseId: id, catalog: 'A', committedToServer: 1 });
    await insert('assignedKits', { caseId: id, id: id + 1, name: 'kit' });
    await insert('kitItems', { id, kitId: id + 1 });
    await insert('caseSignatures', { caseId: id });
    await insert('caseShipmentTracking', { caseId: id, shipmentId: id });
    await insert('caseInventoryItems', { caseId: id, inventoryItemId: 1, catNum: 'A', qty: 1 });
    await insert('casePhotoList', { caseId: id, category: 1, data: '', imageSize: 1, photoID: id + 2 });
    await insert('casePhotoData', { photoID: id + 2 });
    await addNote(id, id);
  }
  for (const committedToServer of [0, 1, 2]) {
    await insert('inventoryCountWarehouse', { warehouseID: committedToServer, committedToServer });
    await insert('inventoryCountBatch', { warehouseId: committedToServer });
  }
  await insert('hospitals', { id: 1, name: 'North', branchId: 1, branchName: 'N' });

  await executeNonQuery('default', "UPDATE appversion SET version = '24.11.0'");
  await startDatabases();
  await createCustomer('north-east');

  const caseIds = [
    'SELECT id FROM caseHeaders',
    'SELECT id FROM caseDetailFull',
    'SELECT id FROM caseShippingInstructions',
    'SELECT caseId FROM usage',
    'SELECT caseId FROM assignedKits',
    'SELECT kitId - 1 FROM kitItems',
    'SELECT caseId FROM caseSignatures',
    'SELECT caseId FROM caseShipmentTracking',
    'SELECT caseId FROM caseInventoryItems',
    'SELECT caseId FROM casePhotoList',
    'SELECT photoID - 2 FROM casePhotoData',
    'SELECT caseId FROM caseNotes',
  ];
  for (const sql of caseIds) expect([sql, await column(`${sql} ORDER BY 1`)]).toEqual([sql, unsentCases]);
  expect(await column('SELECT committedToServer FROM inventoryCountWarehouse')).toEqual([0, 2]);
  expect(await column('SELECT warehouseId FROM inventoryCountBatch')).toEqual([0, 2]);
  expect(await column('SELECT id FROM hospitals')).toEqual([]);
});

test("for a reset of the app, deletes the databases of all customers, and removes the session's customer from the list", async () => {
  currentSession.save({ ...currentSession.select(), customer: 'north-east' });
  await customers.save('north-east');
  await customers.save('west');
  await addCase(7, 1000);
  await createCustomer('west');
  await addCase(7, 1000);
  await clearDatabase();
  expect(await callEngine('fileNames')).toEqual(['Trelvo']);
  expect(await customers.select()).toEqual([{ customer: 'west' }]);
  expect(await startDatabases()).toBe('wiped');
});
