/** Reports that somebody uses the app: a touch, a key, a moved pointer or wheel. */
const events = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchmove'] as const;

/** Gives the operation that ends the reports. */
export function onUserInput(handler: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  for (const event of events)
    document.addEventListener(event, handler, { signal, passive: true, capture: true });
  return () => listening.abort();
}
