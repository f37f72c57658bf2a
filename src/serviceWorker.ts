/**
 * Keeps the app's own files on the device, so that it opens without a network. Each version has a store of its own,
 * and the oldest answers. The browser starts a new service worker as soon as the app has been closed, perhaps in a
 * cellar; the app itself stays with the old version until `platform/versions.ts` removes that.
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
  /** The build puts the list of files here. `integrity` is the digest of what it made. */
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

/** Two versions have the same name only if all their files are alike. */
async function versionName(): Promise<string> {
  const list = new TextEncoder().encode(JSON.stringify(files));
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', list));
  return [...digest.slice(0, 8)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

/**
 * While a release is being uploaded, a web server may answer with its start page for a file that is still missing, or
 * with the file of before. The browser refuses what is not the file that was built, and the next start tries again. Each
 * try has an address that nobody has asked for: where the files of all releases have the same time, the start page has
 * not changed for the server, nor for any store on the way.
 */
async function store(version: string): Promise<void> {
  const cache = await caches.open(version);
  const attempt = Date.now();
  const add = async (name: string, { integrity }: (typeof files)[number]) => {
    const response = await fetch(`${name}?${attempt}`, { cache: 'reload', integrity });
    if (!response.ok) throw new Error(`${name}: ${response.status}`);
    // Under its own address again.
    await cache.put(name, new Response(response.body, response));
  };
  try {
    await Promise.all(files.filter(({ url }) => url !== 'index.html').map((file) => add(file.url, file)));
    for (const file of files) if (file.url === 'index.html') await add(startPage, file);
  } catch (error) {
    // On a full device half a version would only take the room that the user's data need.
    await caches.delete(version);
    throw error;
  }
}

/** Beside the version that runs, only the server's present one stays, which may also be an earlier one again. */
async function keepPresentVersion(): Promise<void> {
  const present = await versionName();
  if (!(await wholeVersions()).includes(present)) await store(present);
  const [running] = await wholeVersions();
  for (const version of await caches.keys()) {
    if (version !== running && version !== present) await caches.delete(version);
  }
}

/** Web servers have the start page at both. */
const startAddresses = [startPage, './index.html'].map((page) => new URL(page, location.href).pathname);

async function answer(request: Request): Promise<Response> {
  const isPage = request.mode === 'navigate';
  if (isPage && !startAddresses.includes(new URL(request.url).pathname)) return fetch(request);
  // Without room for its note the app opens all the same.
  if (isPage) await beginStart().catch(() => undefined);
  const stored = await caches.match(isPage ? startPage : request, { ignoreSearch: true, ignoreVary: true });
  // A web server may lead from its root to the start page, but the browser opens no page that was stored on such a way.
  if (stored?.redirected) return new Response(stored.body, stored);
  return stored ?? fetch(request);
}

self.addEventListener('install', (event) => event.waitUntil(keepPresentVersion()));

// What the first visit loads later must be there without a network too.
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

self.addEventListener('fetch', (event) => {
  const { method, url } = event.request;
  if (method === 'GET' && new URL(url).origin === location.origin) event.respondWith(answer(event.request));
});

/** Back into the app, or into a new one if the phone has closed that. */
async function returnToApp(): Promise<void> {
  const [open] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  await (open?.focus() ?? self.clients.openWindow(startPage));
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(returnToApp());
});
