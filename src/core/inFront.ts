/**
 * The time at which the current page or dialog was opened. It is compared with the time of a tap (`event.timeStamp`),
 * because a tap right after the opening may have been meant for the page before.
 */
export const inFront = { since: Number.NEGATIVE_INFINITY };

export function markInFront(): void {
  inFront.since = performance.now();
}
