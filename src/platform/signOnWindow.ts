/** Opens the single sign-on page of a company in its own window. This page sends the user's name to the app. */
import { isWebAddress } from './browser.ts';
import { device } from './device.ts';

const features = 'popup,width=500,height=800';
/** Milliseconds between two messages to the sign-on page, which sends its result only in answer to a message. */
const askEvery = 1000;
/** Milliseconds until the sign-out window is closed. The app cannot see when the page has been loaded. */
const closeAfter = 5000;

export interface SignOnWindow {
  /** Resolves with undefined if the window is closed before there is a result. */
  readonly result: Promise<unknown>;
  close(): void;
}

/**
 * Always opens a new window, because an earlier window may be closing. With `noopener`, the page could not send
 * messages to the app.
 */
const openWindow = (address: string) =>
  isWebAddress(address) ? window.open(address, '_blank', features) : null;

const isResult = (data: unknown) => typeof data === 'object' && data !== null && 'Attributes' in data;

/**
 * Opens the sign-on page. Call this in the handler of a tap. Otherwise the browser blocks the window, and undefined is
 * returned. Only a result from this window and the given origin is accepted.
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

/**
 * Opens the page that signs the user out. Returns false if the browser blocks the window. On a phone the window covers
 * the app, so the window is closed after some seconds.
 */
export function openSignOutWindow(address: string): boolean {
  const popup = openWindow(address);
  if (popup && device.platform !== 'PC') setTimeout(() => popup.close(), closeAfter);
  return popup !== null;
}
