/**
 * The moments in an app's life that the platform reports: coming back from the background, the network
 * going and coming, the back key. Each `on…` replaces the handler given before, so that a second start-up leaves
 * exactly one of each.
 */
type Handler = () => void;

const active = new Map<string, AbortController>();

function listen(name: string, install: (signal: AbortSignal) => void): void {
  active.get(name)?.abort();
  const controller = new AbortController();
  active.set(name, controller);
  install(controller.signal);
}

/** A web page is in the background while it is hidden. */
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
 * Swallows the back key and the browser's back button: pages are left by their own controls, which know what is
 * unsaved. Browsers skip history entries made without a touch, so the entry that catches the key is made at
 * the first touch after each start and each press.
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
