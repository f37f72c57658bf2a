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

/** The last key was a character, and nobody has gone on since, by a tap or with Tab. */
let isTyping = false;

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
  const { target, key, ctrlKey, metaKey, altKey } = event;
  const isInField = target instanceof Element && target.matches(textFields);
  const isCharacter = key.length === 1 && !ctrlKey && !metaKey && !altKey;
  const presses = key === 'Enter' || key === ' ';
  if (isTyping && (isCharacter || key === 'Enter') && areFieldsCovered()) isCut = true;
  if (isTyping && presses && (!isInField || (key === 'Enter' && areFieldsCovered()))) {
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Enter' && !isInField) playBeside('audio/beep-invalid.mp3');
    if (key === 'Enter') dropCutText();
  } else if (isCharacter && key !== ' ' && !isInField && !areFieldsCovered()) {
    // The character then goes to the field.
    document.querySelector<HTMLInputElement>(scanField)?.focus();
  }
  if (isCharacter && !isTyping) beginText(document.activeElement);
  if (isCharacter || key === 'Enter' || key === 'Tab') isTyping = isCharacter;
}

export function keepScansInFields(): void {
  document.addEventListener('keydown', onKeyDown, { capture: true });
  document.addEventListener('pointerdown', () => (isTyping = false), { capture: true });
}
