/** Measures how long the page's thread is blocked. The returned function ends this, and returns the longest time. */
export function watchThread(): () => number {
  const { port1, port2 } = new MessageChannel();
  let last = performance.now();
  let longest = 0;
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    setTimeout(() => port2.postMessage(null));
  };
  port2.postMessage(null);
  return () => {
    port1.close();
    return longest;
  };
}
