/** Counts the open requests. A new request can wait here until the browser has a free connection. */

/**
 * The number of requests that a browser sends to one host at the same time. Further requests wait in the browser while
 * their time limits run. The browser does not tell the app when it sends them.
 */
export const requestsAtOnce = 6;

const open = new Set<symbol>();
const waiting: (() => void)[] = [];

/** Counts a request as open until the returned function is called. */
export function noteRequest(): () => void {
  const request = Symbol();
  open.add(request);
  return () => {
    if (open.delete(request) && open.size < requestsAtOnce) waiting.shift()?.();
  };
}

/**
 * Stops counting the requests that are open now. Call this if the server no longer answers them. Otherwise new requests
 * would wait until these requests have reached their time limits, which takes minutes.
 */
export function forgetRequests(): void {
  open.clear();
  for (const goOn of waiting.splice(0)) goOn();
}

/**
 * Waits until the browser can send another request immediately, and counts that request as open until the returned
 * function is called. Use this for requests with a short time limit, because the time limit also runs while a request
 * waits in the browser.
 */
export async function freeConnection(): Promise<() => void> {
  while (open.size >= requestsAtOnce) await new Promise<void>((resolve) => waiting.push(resolve));
  return noteRequest();
}
