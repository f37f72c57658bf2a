/** Copies the app's data from one device to another, which is faster than a sign-in with its download in each test. */
import type { Page } from '@playwright/test';

interface StoredFile {
  readonly path: readonly string[];
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export interface DeviceState {
  readonly entries: readonly (readonly [key: string, value: string])[];
  readonly files: readonly StoredFile[];
}

/** Call this before `readDeviceState` and `writeDeviceState`, because the running app locks the database files. */
export async function leaveApp(page: Page): Promise<void> {
  await page.goto('/build_trigger/build.json');
}

export async function readDeviceState(page: Page): Promise<DeviceState> {
  return page.evaluate(async () => {
    const files: StoredFile[] = [];
    async function read(folder: FileSystemDirectoryHandle, path: readonly string[]): Promise<void> {
      for await (const handle of folder.values()) {
        const inner = [...path, handle.name];
        if (handle instanceof FileSystemDirectoryHandle) await read(handle, inner);
        else if (handle instanceof FileSystemFileHandle)
          files.push({ path: inner, bytes: new Uint8Array(await (await handle.getFile()).arrayBuffer()) });
      }
    }
    await read(await navigator.storage.getDirectory(), []);
    return { entries: Object.entries<string>(localStorage), files };
  });
}

/** Writes the data to a device on which the app has not run yet. */
export async function writeDeviceState(page: Page, { entries, files }: DeviceState): Promise<void> {
  // The page downloads the bytes, because passing them to `evaluate` takes many times as long.
  const address = '**/files/*';
  await page.route(address, (route) => {
    const index = Number(route.request().url().split('/').at(-1));
    return route.fulfill({ body: Buffer.from(files[index]?.bytes ?? []) });
  });
  const state = { entries, paths: files.map(({ path }) => path) };
  await page.evaluate(async ({ entries, paths }) => {
    for (const [key, value] of entries) localStorage.setItem(key, value);
    async function write(path: readonly string[], index: number): Promise<void> {
      let folder = await navigator.storage.getDirectory();
      for (const name of path.slice(0, -1)) folder = await folder.getDirectoryHandle(name, { create: true });
      const file = await folder.getFileHandle(path.at(-1) ?? '', { create: true });
      const { body } = await fetch(`/files/${index}`);
      await body?.pipeTo(await file.createWritable());
    }
    await Promise.all(paths.map(write));
  }, state);
  await page.unroute(address);
}
