/** Since when, by the clock of the browser's events, the same page or dialog has lain in front. */
export const inFront = { since: Number.NEGATIVE_INFINITY };

export function markInFront(): void {
  inFront.since = performance.now();
}
