import { beforeEach, expect, test, vi } from 'vitest';
import { alert } from '../../src/core/dialogs.ts';
import {
  executeNonQuery,
  executeNonQueryMultiple,
  executeReader,
  executeTransaction,
  type SqlValue,
} from '../../src/database/commands.ts';
import { callEngine } from '../../src/database/connection.ts';

vi.mock(import('../../src/core/dialogs.ts'), () => ({ alert: vi.fn(async () => true) }));

const insert = 'INSERT OR REPLACE INTO parts (id, name, price) VALUES (?, ?, ?)';
const names = async () =>
  (await executeReader('customer', 'SELECT name FROM parts ORDER BY id')).map((row) => row.name);

beforeEach(async () => {
  await callEngine('openFile', 'customer', 'north');
  await executeNonQuery('customer', 'DROP TABLE IF EXISTS parts');
  await executeNonQuery(
    'customer',
    "CREATE TABLE parts (id INTEGER PRIMARY KEY, name TEXT NOT NULL DEFAULT 'none', price TEXT)",
  );
});

test('returns the rows by column name, the number of changed rows and the last inserted id', async () => {
  const stored = await executeNonQuery('customer', insert, [7, 'screw', 1.5]);
  expect(stored).toEqual({ rows: [], rowsAffected: 1, insertId: 7 });
  const read = await executeNonQuery('customer', 'SELECT id, name AS label FROM parts');
  expect(read).toMatchObject({ rows: [{ id: 7, label: 'screw' }], rowsAffected: 0 });
});

test('stores whole numbers as integers, true as 1, a list as one text, and no value as the default', async () => {
  const values = [1733000000000, true, [3, 4, 5]];
  const rows: Record<string, SqlValue>[] = values.map((price) => ({ price }));
  await executeNonQueryMultiple('customer', insert, rows, [], ['id', 'name', 'price']);
  expect(await executeReader('customer', 'SELECT name, price FROM parts ORDER BY id')).toEqual([
    { name: 'none', price: '1733000000000' },
    { name: 'none', price: '1' },
    { name: 'none', price: '3,4,5' },
  ]);
});

test('runs the calls to one database in the order in which they were made, even after a long call', async () => {
  const rows = Array.from({ length: 20_000 }, (_, index) => ({ id: index + 1 }));
  void executeNonQuery('customer', insert, [1, 'before', null]);
  void executeNonQueryMultiple('customer', insert, rows, [], ['id'], [(row) => `part ${row.id}`, null]);
  const counted = executeReader('customer', 'SELECT count(*) AS count FROM parts');
  void executeNonQuery('customer', 'DELETE FROM parts WHERE id > 1');
  expect(await counted).toEqual([{ count: 20_000 }]);
  expect(await names()).toEqual(['part 1']);
});

test('keeps the old list if storing the new list fails, and reports which step has failed', async () => {
  await executeNonQuery('customer', insert, [1, 'old', null]);
  const data = [{ id: 2 }, { id: 'not a number' }];
  const replaced = executeTransaction('customer', [
    { sql: 'DELETE FROM parts' },
    { sql: insert, data, properties: ['id'], customParams: ['new', null] },
  ]);
  await expect(replaced).rejects.toMatchObject({ message: 'datatype mismatch', code: 20, step: 1 });
  expect(await names()).toEqual(['old']);
});

test('stores nothing of a long list if the device is full, and warns the user once', async () => {
  await executeNonQuery('customer', insert, [1, 'old', null]);
  await executeNonQuery('customer', 'PRAGMA max_page_count = 100');
  const rows = Array.from({ length: 50_000 }, (_, index) => ({ id: index + 2 }));
  const stored = executeNonQueryMultiple('customer', insert, rows, [], ['id'], ['new', null]);
  await expect(stored).rejects.toMatchObject({ code: 13 });
  await executeNonQuery('customer', 'PRAGMA max_page_count = 1000000');
  expect(await names()).toEqual(['old']);
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('no room left'));
});

test('stores every text unchanged, also after a text for which the engine needs more memory', async () => {
  const long = Buffer.alloc(17_000_000, 'x').toString();
  const texts = ['', 'Größe 3 ™', 'plain', long, 'after', '™ after'];
  const measured = 'INSERT INTO parts (id, name, price) VALUES (?, substr(?2, 1, 20), length(?2))';
  const rows = texts.map((name, id) => ({ id, name }));
  await executeNonQueryMultiple('customer', measured, rows, [], ['id', 'name']);
  expect(await executeReader('customer', 'SELECT id, name, price FROM parts ORDER BY id')).toEqual(
    texts.map((text, id) => ({ id, name: text.slice(0, 20), price: String(text.length) })),
  );
});
