/**
 * What all pages share: the filters on what is typed, the selection of a number when its field is entered, and
 * links that never lead away from the app. One set of handlers on the document also serves fields that a screen
 * draws later.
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

/** Without the sign behind a digit a PO, or a fraction, is another one. Nobody misses the others that are left out. */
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

/** Tells the screen of a change that the browser does not report. */
function announceInput(field: Field): void {
  announcing = true;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  announcing = false;
}

/** Runs before the screen's own handlers, so that they never see what is removed. */
function onInput(event: Event): void {
  const field = typedField(event);
  // A word that a keyboard is still composing is filtered once it is complete.
  if (field && !announcing && !(event as InputEvent).isComposing) filterValue(field);
}

function onCompositionEnd(event: Event): void {
  const field = typedField(event);
  if (field && filterValue(field)) announceInput(field);
}

/** A pasted text that needs filtering takes the place of the whole content of its field. */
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
 * A scanner types the separator of a barcode as Ctrl+], or as a key without a name. Browsers report the key, but put
 * no such character into a field; without it, a lot would run on into the serial number behind it.
 */
function onSeparatorKey(event: KeyboardEvent): void {
  const field = typedField(event);
  const isSeparator = event.charCode === groupSeparator.charCodeAt(0) || (event.ctrlKey && event.key === ']');
  if (!field || !isSeparator || !takesScans(field)) return;
  // Else the press that follows the key would add a second one.
  event.preventDefault();
  field.setRangeText(groupSeparator, field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end');
  announceInput(field);
}

/** A tap on a quantity or a price is nearly always meant to replace it, but never what has been typed since. */
function onFocus({ target }: FocusEvent): void {
  if (!(target instanceof HTMLInputElement) || !numberKeys.has(target.inputMode)) return;
  const { value } = target;
  const select = () => target === document.activeElement && target.value === value && target.select();
  // The tap itself sets the caret, on some phones late.
  for (const delay of [0, 100]) setTimeout(select, delay);
}

/** A phone takes its keyboard away with the focus alone, and the keyboard may lie over what the user wants next. */
function leaveField({ key, target }: KeyboardEvent): void {
  const isLast = target instanceof HTMLInputElement && ['done', 'search'].includes(target.enterKeyHint);
  if (key === 'Enter' && isLast) target.blur();
}

function onClick(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>('a[href]') : null;
  if (link && !link.getAttribute('href')?.startsWith('#')) openExternal(event, link);
}

/** Called once, after the screens' own handlers are attached. */
export function setupCommonHandlers(): void {
  document.addEventListener('input', onInput, { capture: true });
  document.addEventListener('compositionend', onCompositionEnd, { capture: true });
  document.addEventListener('paste', onPaste, { capture: true });
  keepScansInFields();
  keepArrowsFromChoosing();
  document.addEventListener('keydown', onSeparatorKey);
  document.addEventListener('keypress', onSeparatorKey);
  // Only then has a form got the key.
  document.addEventListener('keypress', leaveField);
  document.addEventListener('focusin', onFocus);
  keepSecondTaps();
  keepRefusedInSight();
  keepTyped();
  document.addEventListener('click', onClick);
}
