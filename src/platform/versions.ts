/**
 * The versions of the app whose files the service worker stores on this device. The oldest version is the one that
 * runs. A newer version waits until the page asks for it, or until the running version no longer starts.
 */

/** Stored as the last file, so a version that has this file is complete. */
export const startPage = './';

/**
 * Makes the service worker store the app's files. Called after a successful start, which allows the running version
 * three more failed starts. A development server has no service worker, and the browser of a test may refuse it.
 */
export async function keepFiles(): Promise<void> {
  if (import.meta.env.DEV || !navigator.serviceWorker) return;
  await navigator.serviceWorker.register('./serviceWorker.js');
  await navigator.serviceWorker.ready;
  const [running] = await wholeVersions();
  if (running) await allowStarts(running, 3);
}

/** Looks for a new version. The browser itself does so only when the app starts, which may have been days ago. */
export async function fetchNewestVersion(): Promise<void> {
  await (await navigator.serviceWorker?.getRegistration())?.update();
}

/** Returns the completely stored versions, the oldest first. */
export async function wholeVersions(): Promise<string[]> {
  const whole: string[] = [];
  for (const version of await caches.keys()) {
    if (await caches.match(startPage, { cacheName: version })) whole.push(version);
  }
  return whole;
}

/**
 * A file among those of a version. It holds how many more times the version may be opened without reaching its first
 * page, and when that number was written. A version that has reached its first page before has several tries, because
 * the user may have closed the app too early.
 */
const startsLeft = './startsLeft';

/** Milliseconds. A start that follows the last one sooner is not counted, because the app had no time to fail. */
const startTime = 10_000;

async function allowStarts(version: string, count: number): Promise<void> {
  // The time is in a header, because an older version of the app may read the text, and expects only the number.
  const note = new Response(String(count), { headers: { since: String(Date.now()) } });
  await (await caches.open(version)).put(startsLeft, note);
}

/**
 * Called by the service worker before the app opens. Deletes the running version if it has no starts left, so that the
 * next version runs. A version that does not start cannot ask for that itself.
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

/** Reloads the page in the newest version. Never settles, so that no code of the old version continues. */
export async function changeToNewestVersion(): Promise<never> {
  for (const version of (await wholeVersions()).slice(0, -1)) await caches.delete(version);
  location.reload();
  return new Promise(() => undefined);
}
