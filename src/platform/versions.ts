/**
 * The versions of the app whose files the service worker keeps on this device. The oldest is the one that runs; a
 * newer one waits until the page asks for it.
 */

/** Stored last, so a version that has it is whole. */
export const startPage = './';

/** A development server has no service worker, and the browser of a test may refuse it. */
export async function keepFiles(): Promise<void> {
  if (!import.meta.env.DEV) await navigator.serviceWorker?.register('./serviceWorker.js');
}

/** The oldest first. */
export async function wholeVersions(): Promise<string[]> {
  const whole: string[] = [];
  for (const version of await caches.keys()) {
    if (await caches.match(startPage, { cacheName: version })) whole.push(version);
  }
  return whole;
}

/** Loads the page again, in the newest version. Never settles, since nothing of this one should go on. */
export async function changeToNewestVersion(): Promise<never> {
  for (const version of (await wholeVersions()).slice(0, -1)) await caches.delete(version);
  location.reload();
  return new Promise(() => undefined);
}
