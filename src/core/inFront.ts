/**
 * The time at which the current page or dialog was opened. A tap right after this time may have been meant for the page
 * before.
 */
export const inFront = { since: Number.NEGATIVE_INFINITY };

export function markInFront(): void {
  inFront.since = performance.now();
}
