/**
 * The second tap of a double tap is meant for what the first one met. Otherwise it leaves the page that has just come
 * in, answers the question that has just been asked, or opens a field. A finger counts only a moment after a page or a
 * dialog has come in. A test that taps waits for that, one that clicks need not.
 */
import { inFront } from '../core/inFront.ts';

/** In milliseconds. Nobody finds a button sooner on what has just come in. */
const findingTime = 350;

let isMouse = false;
let clicked: Element | null = null;

/** A mouse counts its clicks, at the pace that its user has set; every touch says that it is the first. */
function isForLast({ detail, timeStamp }: MouseEvent, surface: Element | null): boolean {
  return isMouse ? detail > 1 && surface !== clicked : timeStamp - inFront.since < findingTime;
}

function ignoreSecondTap(event: MouseEvent): void {
  const surface = event.target instanceof Element ? event.target.closest('.page, dialog') : null;
  // Keys press buttons too, and the app itself.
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
  // The first of the two gives a field the focus.
  document.addEventListener('mousedown', ignoreSecondTap, capture);
  document.addEventListener('click', ignoreSecondTap, capture);
}
