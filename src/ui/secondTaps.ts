/**
 * Ignores the second tap of a double tap if the first tap has opened a page or a dialog, because the second tap could
 * press a button that the user has not seen yet. So in tests, `tap()` must wait for a moment after a page or dialog has
 * opened, but `click()` need not wait.
 */
import { inFront } from '../core/inFront.ts';

/** Milliseconds. A tap so soon after a page or dialog has opened was meant for the former page. */
const findingTime = 350;

let isMouse = false;
let clicked: Element | null = null;

/**
 * True if the click was meant for the former page or dialog. Browsers count the fast clicks of a mouse in `detail`, but
 * not the taps of a finger. So for taps, the time since the page or dialog has opened decides.
 */
function isForLast({ detail, timeStamp }: MouseEvent, surface: Element | null): boolean {
  return isMouse ? detail > 1 && surface !== clicked : timeStamp - inFront.since < findingTime;
}

function ignoreSecondTap(event: MouseEvent): void {
  const surface = event.target instanceof Element ? event.target.closest('.page, dialog') : null;
  // Presses by keys or by the app itself have the `detail` 0, and are never ignored.
  if (event.detail > 0 && isForLast(event, surface)) {
    event.preventDefault();
    event.stopPropagation();
  } else {
    clicked = surface;
  }
}

export function keepSecondTaps(): void {
  const capture = { capture: true };
  document.addEventListener('pointerdown', ({ pointerType }) => (isMouse = pointerType === 'mouse'), capture);
  // Also ignore "mousedown", because this event already gives the focus to a field.
  document.addEventListener('mousedown', ignoreSecondTap, capture);
  document.addEventListener('click', ignoreSecondTap, capture);
}
