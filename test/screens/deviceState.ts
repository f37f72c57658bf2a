/**
 * What the app has left on a device: its entries in local storage, and the files in which its databases lie. Taken
 * once, it spares each test the sign-in and the download.
 */
import type { Page } from '@playwright/test';

interface StoredFile {
  readonly path: readonly string[];
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export interface DeviceState {
  readonly entries: readonly (readonly [key: string, value: string])[];
  readonly files: readonly StoredFile[];
}

/** Opens the app's address without the app, which holds its files as long as it runs. Both of the others need that. */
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

/** On a device where the app has not been yet. */
export async function writeDeviceState(page: Page, { entries, files }: DeviceState): Promise<void> {
  // The page asks for the bytes, since a value that is handed over takes many times as long.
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
