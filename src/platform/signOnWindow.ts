/** A window with the single sign-on page of a customer, which tells the app who the user is. */
import { isWebAddress } from './browser.ts';
import { device } from './device.ts';

const features = 'popup,width=500,height=800';
/** Milliseconds. The sign-on page sends its result only when the app asks for it. */
const askEvery = 1000;
/** Milliseconds until the sign-out window is closed, because the app cannot see when the page has been loaded. */
const closeAfter = 5000;

export interface SignOnWindow {
  /** Resolves with the result of the page, or with undefined when the window is closed. */
  readonly result: Promise<unknown>;
  close(): void;
}

/**
 * Always opens a new window, because the last one may be closing. `noopener` is not set, so that the page in the window
 * can send messages to the app.
 */
const openWindow = (address: string) =>
  isWebAddress(address) ? window.open(address, '_blank', features) : null;

const isResult = (data: unknown) => typeof data === 'object' && data !== null && 'Attributes' in data;

/**
 * Opens the sign-on page. Call this directly in the handler of a tap. At any other time the browser blocks the window,
 * and undefined is returned. Only one result is accepted, from this window and the given origin.
 */
export function openSignOnWindow(address: string, origin: string): SignOnWindow | undefined {
  const popup = openWindow(address);
  if (!popup) return undefined;
  const open = new AbortController();
  const result = new Promise<unknown>((resolve) => {
    const timer = setInterval(() => {
      if (popup.closed) open.abort();
      else popup.postMessage('ssoLoginSuccess', origin);
    }, askEvery);
    const take = (event: MessageEvent<unknown>) => {
      if (event.source !== popup || event.origin !== origin || !isResult(event.data)) return;
      resolve(event.data);
      open.abort();
    };
    window.addEventListener('message', take, { signal: open.signal });
    open.signal.addEventListener('abort', () => {
      clearInterval(timer);
      popup.close();
      resolve(undefined);
    });
  });
  return { result, close: () => open.abort() };
}

/** Returns false if the browser blocks the window. A phone has no room for the window, so it is closed again. */
export function openSignOutWindow(address: string): boolean {
  const popup = openWindow(address);
  if (popup && device.platform !== 'PC') setTimeout(() => popup.close(), closeAfter);
  return popup !== null;
}
