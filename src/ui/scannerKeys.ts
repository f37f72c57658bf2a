/**
 * Keeps hand scanners from pressing buttons. A scanner types the text of a barcode like a keyboard, and then Enter.
 * That Enter would press the button with the focus, or answer a new question. So Enter and the space bar press nothing
 * after a typed character. If no field gets the scan, the user hears the refusal sound. If a scanner types Tab instead
 * of Enter, its Tab works like Enter.
 *
 * Fields for barcodes have the attribute `data-takes-scans`, and get the event `textbegin` before the first character.
 * With the value "always", a field gets every scan, even if a button has the focus.
 */
import { areFieldsCovered } from '../core/dialogs.ts';
import { playBeside } from '../platform/sounds.ts';
import { endsScan, noteKey } from './typingSpeed.ts';

/** The field that gets a scan while no field has the focus. */
const scanField = '.page.current input[data-takes-scans="always"]';

const textFields = 'textarea, input:not([type="checkbox"], [type="radio"])';

/** If a scanner sends a second Enter within this time (in milliseconds), the second Enter does not press a button. */
const secondEnterTime = 100;

/** True from the first character of a text until Enter. A tap, Tab or an arrow key also ends the text. */
let isTyping = false;
/** The time (`event.timeStamp`) of the last key, if this key was the Enter that ended a text. */
let endedAt = Number.NEGATIVE_INFINITY;

/** The field for barcodes that had the focus when the current text began, and the former content of this field. */
let begun: { readonly field: HTMLInputElement; readonly before: string } | undefined;
/**
 * True if a dialog has opened while the current text was being typed. The field has then not received the whole text.
 */
let isCut = false;

function beginText(field: Element | null): void {
  const takesScans = field instanceof HTMLInputElement && field.hasAttribute('data-takes-scans');
  if (takesScans) field.dispatchEvent(new Event('textbegin'));
  begun = takesScans ? { field, before: field.value } : undefined;
  isCut = false;
}

/** Removes an incomplete scan from its field, because the next scan would be appended. */
function dropCutText(): void {
  if (!begun || !isCut) return;
  begun.field.value = begun.before;
  begun.field.dispatchEvent(new Event('input', { bubbles: true }));
}

function onKeyDown(event: KeyboardEvent): void {
  const { target, key, ctrlKey, metaKey, altKey, timeStamp } = event;
  const isInField = target instanceof Element && target.matches(textFields);
  const isCovered = areFieldsCovered();
  const isEnter = endsScan(event);
  const isCharacter = key.length === 1 && !ctrlKey && !metaKey && !altKey;
  // No barcode begins with a space. So if the first character is a space and a button has the focus, the user is
  // pressing the button.
  const isText = isCharacter && (isTyping || isInField || key !== ' ');
  const isSecondEnter = isEnter && timeStamp - endedAt < secondEnterTime;
  const wouldPress = isInField ? isEnter && isCovered : isEnter || key === ' ';
  if (isTyping && (isText || isEnter) && isCovered) isCut = true;
  if (wouldPress && (isTyping || isSecondEnter)) {
    event.preventDefault();
    event.stopPropagation();
    if (isEnter && isTyping) {
      if (!isInField) playBeside('audio/beep-invalid.mp3');
      dropCutText();
    }
  } else if (isText && !isInField && !isCovered) {
    // Focus the field for scans, so that the browser enters the typed character there.
    document.querySelector<HTMLInputElement>(scanField)?.focus();
    // With digits, the browser would choose another quantity in a list that has the focus.
    if (document.activeElement instanceof HTMLSelectElement) event.preventDefault();
  }
  if (isText && !isTyping) beginText(document.activeElement);
  noteKey(event, isText);
  endedAt = isEnter && isTyping ? timeStamp : Number.NEGATIVE_INFINITY;
  // Ignore arrow keys with Alt, because scanners type some characters as Alt and keys of the number pad.
  const hasGoneOn = key === 'Tab' || (key.startsWith('Arrow') && !altKey && !isInField);
  if (isText || isEnter || hasGoneOn) isTyping = isText;
}

export function keepScansInFields(): void {
  document.addEventListener('keydown', onKeyDown, { capture: true });
  document.addEventListener('pointerdown', () => (isTyping = false), { capture: true });
}
