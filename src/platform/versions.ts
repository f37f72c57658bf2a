/**
 * The versions of the app whose files the service worker keeps on this device. The oldest is the one that runs; a
 * newer one waits until the page asks for it, or until the one that runs does not start any more.
 */

/** Stored last, so a version that has it is whole. */
export const startPage = './';

/**
 * For an app that has started well. A development server has no service worker, and the browser of a test may refuse
 * it.
 */
export async function keepFiles(): Promise<void> {
  if (import.meta.env.DEV || !navigator.serviceWorker) return;
  await navigator.serviceWorker.register('./serviceWorker.js');
  await navigator.serviceWorker.ready;
  const [running] = await wholeVersions();
  if (running) await allowStarts(running, 3);
}

/** The browser looks for a new version only when the app starts, which may have been days ago. */
export async function fetchNewestVersion(): Promise<void> {
  await (await navigator.serviceWorker?.getRegistration())?.update();
}

/** The oldest first. */
export async function wholeVersions(): Promise<string[]> {
  const whole: string[] = [];
  for (const version of await caches.keys()) {
    if (await caches.match(startPage, { cacheName: version })) whole.push(version);
  }
  return whole;
}

/**
 * Stands among a version's files: how many more times it may be opened without coming to its first page, and when that
 * was written. One that has come there before may have been closed too early.
 */
const startsLeft = './startsLeft';

/** Milliseconds. Who opens the app again and again has not given it the time to fail. */
const startTime = 10_000;

async function allowStarts(version: string, count: number): Promise<void> {
  // The version that runs may be an older one, which knows nothing of the time.
  const note = new Response(String(count), { headers: { since: String(Date.now()) } });
  await (await caches.open(version)).put(startsLeft, note);
}

/**
 * The service worker calls this before the app opens. A version that does not come to its first page gives way to the
 * next: it cannot ask for that itself.
 */
export async function beginStart(): Promise<void> {
  const [running, next] = await wholeVersions();
  if (!running) return;
  const note = await caches.match(startsLeft, { cacheName: running });
  if (Math.abs(Date.now() - Number(note?.headers.get('since'))) < startTime) return;
  const left = note ? Number(await note.text()) : 1;
  if (left > 0) {
    await allowStarts(running, left - 1);
  } else if (next) {
    await caches.delete(running);
    await allowStarts(next, 0);
  }
}

/** Loads the page again, in the newest version. Never settles, since nothing of this one should go on. */
export async function changeToNewestVersion(): Promise<never> {
  for (const version of (await wholeVersions()).slice(0, -1)) await caches.delete(version);
  location.reload();
  return new Promise(() => undefined);
}
