/**
 * A hand scanner types like a keyboard: the text of the barcode, then Enter. Such an Enter would press whatever button
 * has the focus, or answer a question that has come up in the meantime. So a scan reaches text fields only, and who
 * scans where there is none hears it. An Enter that no text went before is a person's, and works as everywhere. A field
 * for barcodes has the attribute `data-takes-scans`, with the value "always" where it takes them wherever the focus is, and
 * gets the event `textbegin` before the first character.
 */
import { areFieldsCovered } from '../core/dialogs.ts';
import { playBeside } from '../platform/sounds.ts';

/** Takes what is scanned while the focus is on none of the page's fields. */
const scanField = '.page.current input[data-takes-scans="always"]';

const textFields = 'textarea, input:not([type="checkbox"], [type="radio"])';

/** Milliseconds. Some scanners send a second Enter behind the text. No user presses Enter again so soon. */
const secondEnterTime = 100;

/** True from the first character of a text until Enter, or until the user goes on with a tap, Tab or an arrow key. */
let isTyping = false;
/** When the last key was pressed, if that was the Enter behind a text, on the clock of `event.timeStamp`. */
let endedAt = Number.NEGATIVE_INFINITY;

/** Where the present text was begun, if that is a field for barcodes, and what stood there before. */
let begun: { readonly field: HTMLInputElement; readonly before: string } | undefined;
/** A dialog has come up since and has got a part of the text, or its Enter. */
let isCut = false;

function beginText(field: Element | null): void {
  const takesScans = field instanceof HTMLInputElement && field.hasAttribute('data-takes-scans');
  if (takesScans) field.dispatchEvent(new Event('textbegin'));
  begun = takesScans ? { field, before: field.value } : undefined;
  isCut = false;
}

/** The next scan would be written behind what the field has got of this one. */
function dropCutText(): void {
  if (!begun || !isCut) return;
  begun.field.value = begun.before;
  begun.field.dispatchEvent(new Event('input', { bubbles: true }));
}

function onKeyDown(event: KeyboardEvent): void {
  const { target, key, ctrlKey, metaKey, altKey, timeStamp } = event;
  const isInField = target instanceof Element && target.matches(textFields);
  const isCovered = areFieldsCovered();
  const isEnter = key === 'Enter';
  const isCharacter = key.length === 1 && !ctrlKey && !metaKey && !altKey;
  // No barcode begins with a space. So a space that begins no text is a user who presses a button.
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
    // The character then goes to the field.
    document.querySelector<HTMLInputElement>(scanField)?.focus();
  }
  if (isText && !isTyping) beginText(document.activeElement);
  endedAt = isEnter && isTyping ? timeStamp : Number.NEGATIVE_INFINITY;
  // With Alt, an arrow key can be a part of a separator's code.
  const hasGoneOn = key === 'Tab' || (key.startsWith('Arrow') && !altKey && !isInField);
  if (isText || isEnter || hasGoneOn) isTyping = isText;
}

export function keepScansInFields(): void {
  document.addEventListener('keydown', onKeyDown, { capture: true });
  document.addEventListener('pointerdown', () => (isTyping = false), { capture: true });
}
