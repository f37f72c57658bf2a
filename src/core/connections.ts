/**
 * Counts the open requests, because a browser sends only six requests to a server at a time. Further requests wait
 * inside the browser, which does not tell the app when it sends them.
 */
const mostAtOnce = 6;

let open = 0;
const waiting: (() => void)[] = [];

/** Counts a request as open until the returned function is called. */
export function noteRequest(): () => void {
  open++;
  return () => {
    open--;
    if (open < mostAtOnce) waiting.shift()?.();
  };
}

/**
 * Waits until the browser can send another request at once, and counts that request as open until the returned function
 * is called. A request with a short time limit needs this, because its time also runs while it waits in the browser.
 */
export async function freeConnection(): Promise<() => void> {
  while (open >= mostAtOnce) await new Promise<void>((resolve) => waiting.push(resolve));
  return noteRequest();
}
