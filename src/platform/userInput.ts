const scanned = 'scanned';
/** The events which show that the user is active: a touch, a key, a moved pointer or wheel, or a scan by camera. */
const events = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchmove', scanned] as const;

/** Reports activity during which the user does not touch the device, for example a scan by camera. */
export const reportUse = (): void => void document.dispatchEvent(new Event(scanned));

/** Calls the handler each time the user is active, until the returned function is called. */
export function onUserInput(handler: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  for (const event of events)
    document.addEventListener(event, handler, { signal, passive: true, capture: true });
  return () => listening.abort();
}
