/**
 * Calls a handler when the app returns from the background, or when the network is lost or found. Each `on…` function
 * replaces the former handler, so that a second start-up does not add a second handler.
 */
type Handler = () => void;

const active = new Map<string, AbortController>();

function listen(name: string, install: (signal: AbortSignal) => void): void {
  active.get(name)?.abort();
  const controller = new AbortController();
  active.set(name, controller);
  install(controller.signal);
}

export function onResume(handler: Handler): void {
  const onChange = () => document.visibilityState === 'visible' && handler();
  listen('resume', (signal) => document.addEventListener('visibilitychange', onChange, { signal }));
}

export function onOffline(handler: Handler): void {
  listen('offline', (signal) => window.addEventListener('offline', handler, { signal }));
}

export function onOnline(handler: Handler): void {
  listen('online', (signal) => window.addEventListener('online', handler, { signal }));
}

/**
 * Disables the back key and the browser's back button, because only the buttons on the pages check for unsaved changes.
 * Adds an entry to the browser's history at the first touch, because browsers ignore entries added before a touch. The
 * back key removes only this entry, which is then added again.
 */
export function swallowBackKey(): void {
  listen('back', (signal) => {
    let guarded = false;
    const guard = () => {
      if (!guarded) history.pushState('guard', '');
      guarded = true;
    };
    window.addEventListener('pointerdown', guard, { signal, capture: true });
    window.addEventListener('keydown', guard, { signal, capture: true });
    window.addEventListener(
      'popstate',
      () => {
        guarded = false;
        guard();
      },
      { signal },
    );
  });
}
