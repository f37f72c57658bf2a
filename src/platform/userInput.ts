const scanned = 'scanned';
/** The events which show that the user is active. */
const events = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchmove', scanned] as const;

/** Reports activity without a touch, for example a scan by camera. */
export const reportUse = (): void => void document.dispatchEvent(new Event(scanned));

/** Calls the handler whenever the user is active, until the returned function is called. */
export function onUserInput(handler: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  for (const event of events)
    document.addEventListener(event, handler, { signal, passive: true, capture: true });
  return () => listening.abort();
}
