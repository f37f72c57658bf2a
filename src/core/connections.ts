/** Counts the open requests. A new request can wait here until the browser has a free connection. */

/**
 * The number of requests that a browser sends to one host at the same time. Further requests wait in the browser while
 * their time limits run. The browser does not tell the app when it sends them.
 */
export const requestsAtOnce = 6;

let open = 0;
const waiting: (() => void)[] = [];

/** Counts a request as open until the returned function is called. */
export function noteRequest(): () => void {
  open++;
  return () => {
    open--;
    if (open < requestsAtOnce) waiting.shift()?.();
  };
}

/**
 * Waits until the browser can send another request immediately, and counts that request as open until the returned
 * function is called. Use this for requests with a short time limit, because the time limit also runs while a request
 * waits in the browser.
 */
export async function freeConnection(): Promise<() => void> {
  while (open >= requestsAtOnce) await new Promise<void>((resolve) => waiting.push(resolve));
  return noteRequest();
}
