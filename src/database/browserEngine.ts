/**
 * The engine with its files in the browser's private file system, where one page at a time may hold them.
 * Works in a worker only.
 */
import { buildSettings } from '../core/buildSettings.ts';
import { DatabaseError } from './DatabaseError.ts';
import { Engine, type Files } from './engine.ts';
import { loadSqlite } from './sqlite.ts';

/** A page that has just been left, or loaded again, may take a moment to let go of its files. */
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
      // Room for the file, its log, and what a long statement notes for its undoing. A file that is there already
      // asks for no more than it has, so that the data can be read when the device is full.
      const all = new Set([...names(), file, `${file}-wal`]);
      await pool.reserveMinimumCapacity(all.size + 4);
      return `file:/${file}?vfs=multipleciphers-${poolName}`;
    },
    names,
    remove: (file) => void pool.unlink(`/${file}`),
  };
  return new Engine(sqlite, files, buildSettings.databasePassphrase);
}

/** Two pages that start together would each take some of the files, and neither could use them. */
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

/** The file layer takes all files at once and gets stuck when it fails, so it is asked only when all are free. */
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
 * When the file layer cannot open one of its files, it deletes its whole folder, with every case on the device
 * in it. So the folders that it gets in this worker cannot delete anything.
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
