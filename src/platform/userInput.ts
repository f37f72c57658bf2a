/** Reports that somebody uses the app: a touch, a key, a moved pointer or wheel, a scan by camera. */
const scanned = 'scanned';
const events = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchmove', scanned] as const;

/** For what a user does without touching the device. */
export const reportUse = (): void => void document.dispatchEvent(new Event(scanned));

/** Gives the operation that ends the reports. */
export function onUserInput(handler: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  for (const event of events)
    document.addEventListener(event, handler, { signal, passive: true, capture: true });
  return () => listening.abort();
}
