/**
 * Stores the app's files on the device, so that the app opens without a network. Each version has its own cache, and
 * requests are answered from the oldest one. The app changes to a newer version when `platform/versions.ts` deletes the
 * older cache.
 */
import { beginStart, startPage, wholeVersions } from './platform/versions.ts';

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}

interface FetchEvent extends WorkerEvent {
  readonly request: Request;
  respondWith(response: Promise<Response>): void;
}

interface ServiceWorkerScope {
  /** The list of the app's files, which the build inserts here. `integrity` is the digest of a file. */
  readonly __WB_MANIFEST: readonly { readonly url: string; readonly integrity: string }[];
  readonly clients: {
    claim(): Promise<void>;
    matchAll(options: {
      type: 'window';
      includeUncontrolled: true;
    }): Promise<{ focus(): Promise<unknown> }[]>;
    openWindow(url: string): Promise<unknown>;
  };
  addEventListener(name: 'install' | 'activate', listener: (event: WorkerEvent) => void): void;
  addEventListener(name: 'fetch', listener: (event: FetchEvent) => void): void;
  addEventListener(name: 'notificationclick', listener: (event: NotificationClick) => void): void;
}

interface NotificationClick extends WorkerEvent {
  readonly notification: Notification;
}

declare const self: ServiceWorkerScope;

const files = self.__WB_MANIFEST;

/** Returns a digest of all files, so that two versions with equal files have the same name. */
async function versionName(): Promise<string> {
  const list = new TextEncoder().encode(JSON.stringify(files));
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', list));
  return [...digest.slice(0, 8)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

/**
 * Stores all files of the version, or none. While a release is being uploaded, a web server may send an old file, or
 * the start page instead of a missing file. The browser detects such files by their digest. The next start then tries
 * again.
 *
 * The current time is added to each address. Otherwise a server or a cache may answer that the start page has not
 * changed, because the files of all releases can have the same date.
 */
async function store(version: string): Promise<void> {
  const cache = await caches.open(version);
  const attempt = Date.now();
  const add = async (name: string, { integrity }: (typeof files)[number]) => {
    const response = await fetch(`${name}?${attempt}`, { cache: 'reload', integrity });
    if (!response.ok) throw new Error(`${name}: ${response.status}`);
    // Store the file under its normal address, without the time that was added for the download.
    await cache.put(name, new Response(response.body, response));
  };
  try {
    await Promise.all(files.filter(({ url }) => url !== 'index.html').map((file) => add(file.url, file)));
    for (const file of files) if (file.url === 'index.html') await add(startPage, file);
  } catch (error) {
    // Delete the incomplete version, because the user's data may need the space.
    await caches.delete(version);
    throw error;
  }
}

/** Stores the web server's current version. Deletes all other versions except the running one. */
async function keepPresentVersion(): Promise<void> {
  const present = await versionName();
  if (!(await wholeVersions()).includes(present)) await store(present);
  const [running] = await wholeVersions();
  for (const version of await caches.keys()) {
    if (version !== running && version !== present) await caches.delete(version);
  }
}

/** The two addresses of the start page. Web servers deliver the page with and without "index.html" in the address. */
const startAddresses = [startPage, './index.html'].map((page) => new URL(page, location.href).pathname);

async function answer(request: Request): Promise<Response> {
  const isPage = request.mode === 'navigate';
  if (isPage && !startAddresses.includes(new URL(request.url).pathname)) return fetch(request);
  // `beginStart` counts the starts of a version. If that fails, for example on a full device, open the app anyway.
  if (isPage) await beginStart().catch(() => undefined);
  const stored = await caches.match(isPage ? startPage : request, { ignoreSearch: true, ignoreVary: true });
  // Browsers refuse a stored page that is marked as redirected by the web server, so return a copy without this mark.
  if (stored?.redirected) return new Response(stored.body, stored);
  return stored ?? fetch(request);
}

self.addEventListener('install', (event) => event.waitUntil(keepPresentVersion()));

// Also answer requests of the page that is already open, because it may need more files while there is no network.
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

self.addEventListener('fetch', (event) => {
  const { method, url } = event.request;
  if (method === 'GET' && new URL(url).origin === location.origin) event.respondWith(answer(event.request));
});

/** Shows the app's window, or opens a new one if the phone has closed the app. */
async function returnToApp(): Promise<void> {
  const [open] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  await (open?.focus() ?? self.clients.openWindow(startPage));
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(returnToApp());
});
