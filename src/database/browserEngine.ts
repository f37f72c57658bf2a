/**
 * Creates the engine for the browser. The database files are in the browser's private file system, where only one page
 * at a time can open them, and only in a worker.
 */
import { buildSettings } from '../core/buildSettings.ts';
import { DatabaseError } from './DatabaseError.ts';
import { Engine, type Files } from './engine.ts';
import { loadSqlite } from './sqlite.ts';

/**
 * Milliseconds to wait for the database files. A page that the user has just left may keep the files open for a moment.
 */
const patience = 2000;
const pause = 200;

const openElsewhere = () => new DatabaseError('The app is open in another tab.', 'openElsewhere');

export async function createBrowserEngine(poolName: string): Promise<Engine> {
  if (!buildSettings.databasePassphrase) {
    throw new DatabaseError('This build has no passphrase for its databases.', 'unavailable');
  }
  await becomeOnlyPage(poolName);
  await waitForFiles(poolName);
  refuseRemovalOfFolders();
  const sqlite = await loadSqlite();
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: poolName });
  const names = () => pool.getFileNames().map((path) => path.slice(1));
  const files: Files = {
    async address(file) {
      // Reserve room for the file, its write-ahead log, and the temporary files of long statements. For an existing
      // file, no more room is reserved than before, so that a full device can still read the data.
      const all = new Set([...names(), file, `${file}-wal`]);
      await pool.reserveMinimumCapacity(all.size + 4);
      return `file:/${file}?vfs=multipleciphers-${poolName}`;
    },
    names,
    remove: (file) => void pool.unlink(`/${file}`),
  };
  return new Engine(sqlite, files, buildSettings.databasePassphrase);
}

/**
 * Takes a lock that only one page can hold, and keeps the lock until the page is closed. Otherwise, two pages that
 * start at the same time would each open some of the files, and neither page could use them.
 */
function becomeOnlyPage(poolName: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const holdForever = () => {
      resolve();
      return new Promise<never>(() => undefined);
    };
    navigator.locks
      .request(poolName, { signal: AbortSignal.timeout(patience) }, holdForever)
      .catch((error: Error) => reject(error.name === 'TimeoutError' ? openElsewhere() : error));
  });
}

interface LockableFile {
  createSyncAccessHandle(): Promise<{ close(): void }>;
}

/** Waits until all database files are free, because `installOpfsSAHPoolVfs` cannot be repeated after a failure. */
async function waitForFiles(poolName: string): Promise<void> {
  const root = await navigator.storage.getDirectory().catch((error: unknown) => {
    throw new DatabaseError(String(error), 'private');
  });
  const pool = await root.getDirectoryHandle(`.${poolName}`, { create: true });
  const files = await pool.getDirectoryHandle('.opaque', { create: true });
  for (let waited = 0; ; waited += pause) {
    try {
      for await (const file of files.values()) {
        (await (file as unknown as LockableFile).createSyncAccessHandle()).close();
      }
      return;
    } catch (error) {
      if ((error as Error).name !== 'NoModificationAllowedError') throw error;
      if (waited >= patience) throw openElsewhere();
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}

/**
 * Prevents `installOpfsSAHPoolVfs` from deleting folders. If `installOpfsSAHPoolVfs` cannot open a database file, it
 * tries to delete all of them. Every case on the device would then be lost.
 */
function refuseRemovalOfFolders(): void {
  const { storage } = navigator;
  const getDirectory = storage.getDirectory.bind(storage);
  storage.getDirectory = async () => {
    const root = await getDirectory();
    const getDirectoryHandle = root.getDirectoryHandle.bind(root);
    root.getDirectoryHandle = async (...folder) => {
      const handle = await getDirectoryHandle(...folder);
      handle.removeEntry = () => Promise.reject(new Error('The databases stay where they are.'));
      return handle;
    };
    return root;
  };
}
