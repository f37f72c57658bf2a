import { expect, test, vi } from 'vitest';
import { alert } from '../../src/core/dialogs.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { Engine } from '../../src/database/engine.ts';
import { MemoryFiles } from '../../src/database/memoryEngine.ts';
import { loadSqlite } from '../../src/database/sqlite.ts';
import { startDatabases, wipeAtNextStart } from '../../src/database/start.ts';
import { addCase, column } from './caseSample.ts';

vi.mock(import('../../src/core/dialogs.ts'), async (load) => ({
  ...(await load()),
  alert: vi.fn(async () => true),
}));

/**
 * The engine of the running release. The app creates its engine only once, so the mock forwards every call to this
 * engine.
 */
const release = vi.hoisted((): { engine?: Engine } => ({}));
vi.mock(import('../../src/database/memoryEngine.ts'), async (load) => ({
  ...(await load()),
  createMemoryEngine: async () =>
    new Proxy({} as Engine, {
      get: (_, method) =>
        method === 'then' ? undefined : (release.engine as never as Record<string, unknown>)[String(method)],
    }),
}));

test('a release with another passphrase keeps the data that only the former release can read', async () => {
  const sqlite = await loadSqlite();
  const files = new MemoryFiles();
  const isToldOnStart = async (passphrase: string) => {
    vi.mocked(alert).mockClear();
    release.engine = new Engine(sqlite, files, `raw:${passphrase.repeat(64)}`);
    await startDatabases();
    await createCustomer('north');
    return vi.mocked(alert).mock.calls.length > 0;
  };
  const patients = () => column('SELECT patient FROM caseHeaders WHERE id = 1000');

  expect(await isToldOnStart('a')).toBe(false);
  await addCase(7, 1000, { patient: 'of the right release' });
  expect(await isToldOnStart('b')).toBe(true);
  expect(await patients()).toEqual([]);
  await addCase(7, 1000, { patient: 'of the wrong one' });
  expect(await isToldOnStart('a')).toBe(false);
  expect(await patients()).toEqual(['of the right release']);
  expect(await isToldOnStart('b')).toBe(false);
  expect(await patients()).toEqual(['of the wrong one']);

  // An update creates all tables again, and must also keep the unsent case.
  await isToldOnStart('a');
  await wipeAtNextStart();
  expect(await isToldOnStart('a')).toBe(false);
  expect(await patients()).toEqual(['of the right release']);
});
