/** A window with the sign-on page of a customer, which says there who the user is. */
import { isWebAddress } from './browser.ts';
import { device } from './device.ts';

const features = 'popup,width=500,height=800';
/** Milliseconds. A page that has a result gives it to whoever asks. */
const askEvery = 1000;
/** The app cannot see when the page of another host has been loaded. */
const closeAfter = 5000;

export interface SignOnWindow {
  /** What the page gives, or nothing once the window is closed. */
  readonly result: Promise<unknown>;
  close(): void;
}

/** Tied to this one, unlike others that the app opens. Each is a new one: the last may be closing. */
const openWindow = (address: string) =>
  isWebAddress(address) ? window.open(address, '_blank', features) : null;

const isResult = (data: unknown) => typeof data === 'object' && data !== null && 'Attributes' in data;

/**
 * Works only in the tap itself: a browser blocks other windows, and then there is none. Takes one result, from this
 * window and that origin.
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

/** A phone has no room for a window that nobody needs any more. False when the browser has blocked it. */
export function openSignOutWindow(address: string): boolean {
  const popup = openWindow(address);
  if (popup && device.platform !== 'PC') setTimeout(() => popup.close(), closeAfter);
  return popup !== null;
}
