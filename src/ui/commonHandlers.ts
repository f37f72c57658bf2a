/**
 * Handlers for the fields and links of all pages. They are attached to the document, so that they work for fields that
 * are drawn later.
 */
import {
  filterScanField,
  filterSearchField,
  groupSeparator,
  replaceBrokenJSON,
} from '../core/inputFilters.ts';
import { message } from '../core/messages.ts';
import { toastMsg } from '../core/toastMsg.ts';
import { openExternal } from '../platform/browser.ts';
import { type Field, filterText, keepRefusedInSight, keepTyped } from './fields.ts';
import { keepArrowsFromChoosing } from './radioKeys.ts';
import { keepScansInFields } from './scannerKeys.ts';
import { keepSecondTaps } from './secondTaps.ts';

const signInFields = new Set(['txtUserName', 'txtPassword', 'txtCustomer']);

const numberKeys = new Set(['numeric', 'decimal']);

const textInputs = new Set(['text', 'search', 'password', 'tel', 'url', 'email']);

function typedField(event: Event): Field | undefined {
  const { target } = event;
  if (target instanceof HTMLTextAreaElement) return target;
  return target instanceof HTMLInputElement && textInputs.has(target.type) ? target : undefined;
}

const takesScans = (field: Field) => field.hasAttribute('data-takes-scans');

/**
 * Filters the text of all fields except the fields for scans, searches and the sign-in. Tells the user if a character
 * after a digit is removed, because "4500/77" then becomes another number.
 */
function filterEntry(text: string): string {
  const [, sign] = /\d(["&+/=\\])/.exec(text) ?? [];
  if (sign) toastMsg.showMsg(message('msgEntryNotPossible', sign));
  return replaceBrokenJSON(text);
}

function filterFor(field: Field) {
  if (takesScans(field) || signInFields.has(field.id)) return filterScanField;
  return field.enterKeyHint === 'search' ? filterSearchField : filterEntry;
}

const filterValue = (field: Field) => filterText(field, filterFor(field));

let announcing = false;

/** Raises an "input" event, because browsers raise this event only for changes by the user. */
function announceInput(field: Field): void {
  announcing = true;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  announcing = false;
}

/** Runs before the handlers of the page, so that these handlers get the filtered text. */
function onInput(event: Event): void {
  const field = typedField(event);
  // Words that a keyboard composes step by step, for example in Japanese, are filtered when they are complete.
  if (field && !announcing && !(event as InputEvent).isComposing) filterValue(field);
}

function onCompositionEnd(event: Event): void {
  const field = typedField(event);
  if (field && filterValue(field)) announceInput(field);
}

/** If pasted text must be filtered, it replaces the whole content of the field. */
function onPaste(event: ClipboardEvent): void {
  const field = typedField(event);
  if (!(field instanceof HTMLInputElement) || field.readOnly || field.disabled) return;
  const pasted = event.clipboardData?.getData('text/plain') ?? '';
  const filtered = filterFor(field)(pasted);
  if (filtered === pasted) return;
  event.preventDefault();
  event.stopPropagation();
  field.value = field.maxLength < 0 ? filtered : filtered.slice(0, field.maxLength);
  announceInput(field);
}

/**
 * Enters the separator of a barcode. Scanners type the separator as Ctrl+] or as a key without a name, for which
 * browsers enter nothing. Without the separator, the lot would include the serial number after it.
 */
function onSeparatorKey(event: KeyboardEvent): void {
  const field = typedField(event);
  const isSeparator = event.charCode === groupSeparator.charCodeAt(0) || (event.ctrlKey && event.key === ']');
  if (!field || !isSeparator || !takesScans(field)) return;
  // Otherwise the "keypress" event of this key would enter a second separator.
  event.preventDefault();
  field.setRangeText(groupSeparator, field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end');
  announceInput(field);
}

/**
 * Selects the number in a field that gets the focus, because users usually replace the number. Selects nothing if the
 * user has already typed, because the next key would replace the typed text.
 */
function onFocus({ target }: FocusEvent): void {
  if (!(target instanceof HTMLInputElement) || !numberKeys.has(target.inputMode)) return;
  const { value } = target;
  const select = () => target === document.activeElement && target.value === value && target.select();
  // Select twice, because the browser places the caret after this event, on some phones with a delay.
  for (const delay of [0, 100]) setTimeout(select, delay);
}

/** After Enter in the last field of a form, closes the phone's keyboard, which may cover the next button. */
function leaveField({ key, target }: KeyboardEvent): void {
  const isLast = target instanceof HTMLInputElement && ['done', 'search'].includes(target.enterKeyHint);
  if (key === 'Enter' && isLast) target.blur();
}

function onClick(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('a[href]') : null;
  if (link && !link.getAttribute('href')?.startsWith('#')) openExternal(event, link);
}

/** Called once, after all pages have attached their own handlers. */
export function setupCommonHandlers(): void {
  document.addEventListener('input', onInput, { capture: true });
  document.addEventListener('compositionend', onCompositionEnd, { capture: true });
  document.addEventListener('paste', onPaste, { capture: true });
  keepScansInFields();
  keepArrowsFromChoosing();
  document.addEventListener('keydown', onSeparatorKey);
  document.addEventListener('keypress', onSeparatorKey);
  // Use "keypress", because at "keydown" the field would lose the focus before the browser submits its form.
  document.addEventListener('keypress', leaveField);
  document.addEventListener('focusin', onFocus);
  keepSecondTaps();
  keepRefusedInSight();
  keepTyped();
  document.addEventListener('click', onClick);
}
