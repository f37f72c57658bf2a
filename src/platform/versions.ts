/**
 * Manages the versions of the app that the service worker has stored on this device. The oldest version runs. A newer
 * version is used when the user agrees, or when the running version no longer starts.
 */

/** The start page is stored last, so a version that has this file is complete. */
export const startPage = './';

/**
 * Makes the service worker store the app's files. Call this after a successful start: the running version is then
 * replaced automatically only after three failed starts in a row.
 */
export async function keepFiles(): Promise<void> {
  if (import.meta.env.DEV || !navigator.serviceWorker) return;
  await navigator.serviceWorker.register('./serviceWorker.js');
  await navigator.serviceWorker.ready;
  const [running] = await wholeVersions();
  if (running) await allowStarts(running, 3);
}

/** Looks for a new version on the web server. The browser itself does this only at the start of the app. */
export async function fetchNewestVersion(): Promise<void> {
  await (await navigator.serviceWorker?.getRegistration())?.update();
}

/** Returns the names of the completely stored versions, the oldest first. */
export async function wholeVersions(): Promise<string[]> {
  const whole: string[] = [];
  for (const version of await caches.keys()) {
    if (await caches.match(startPage, { cacheName: version })) whole.push(version);
  }
  return whole;
}

/**
 * A small file that is stored with each version. The file contains how many more starts of the version can fail before
 * the version is replaced, and the time when this number was stored. A start has failed if the app did not show its
 * first page, maybe because the user closed the app too early. So a version that has already started successfully is
 * allowed several failed starts.
 */
const startsLeft = './startsLeft';

/**
 * Two starts within this time (in milliseconds) count as one, because the first may not have had enough time to
 * succeed.
 */
const startTime = 10_000;

async function allowStarts(version: string, count: number): Promise<void> {
  // The time is in a header, because an older version of the app may read the text and expect only the number.
  const note = new Response(String(count), { headers: { since: String(Date.now()) } });
  await (await caches.open(version)).put(startsLeft, note);
}

/**
 * Counts a start. The service worker calls this before the app opens, because a version that fails to start cannot
 * count its starts. A version that has failed too often is deleted, so that the next version runs.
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

/**
 * Deletes all older versions, and reloads the app. The promise never settles, so that no code of the old version
 * continues.
 */
export async function changeToNewestVersion(): Promise<never> {
  for (const version of (await wholeVersions()).slice(0, -1)) await caches.delete(version);
  location.reload();
  return new Promise(() => undefined);
}
