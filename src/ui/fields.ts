/**
 * Connects text fields, checkboxes and radio buttons with the record of their page. A field shows the value from the
 * record, and reports what the user types, pastes or scans, and what the phone fills in.
 */
import { html, noChange, type TemplateResult } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import { live } from 'lit-html/directives/live.js';
import { tryCatch } from '../core/dialogs.ts';
import { message } from '../core/messages.ts';
import { toastMsg } from '../core/toastMsg.ts';
import { playBeside } from '../platform/sounds.ts';
import { noteUnsaved } from './unsaved.ts';

export type Field = HTMLInputElement | HTMLTextAreaElement;

export interface FieldText {
  readonly value: string;
  /** Removes characters from the text while the user types. */
  readonly filter?: ((text: string) => string) | undefined;
  /** Called after each key. */
  readonly onType?: ((text: string) => unknown) | undefined;
  /**
   * Called when the user leaves the changed field or presses a button. Until then, drawing the page does not replace
   * the typed text.
   */
  readonly onEnter?: (text: string) => unknown;
  /**
   * Returns the text in its final form, for example "2.50" for "2.5". If this function returns undefined, the field
   * shows its former value again.
   */
  readonly read?: (text: string) => string | undefined;
}

/**
 * Returns true if the filter has changed the text. The caret stays behind the same character, except in e-mail fields,
 * where browsers do not report its position.
 */
export function filterText(field: Field, filter: (text: string) => string): boolean {
  const filtered = filter(field.value);
  if (filtered === field.value) return false;
  const caret = field.selectionStart;
  const before = caret === null ? '' : filter(field.value.slice(0, caret));
  field.value = filtered;
  if (caret !== null) field.setSelectionRange(before.length, before.length);
  return true;
}

/** The field with an invalid text, until the user presses the next key or button. */
let refused: Field | undefined;

function refuse(field: Field, text: string): void {
  refused = field;
  playBeside('audio/beep-invalid.mp3');
  toastMsg.showMsg(message('msgEntryNotPossible', text));
}

const texts = new WeakMap<Element, TextDirective>();

class TextDirective extends Directive {
  private field: Field | undefined;
  private text: FieldText = { value: '' };
  /**
   * The value from the record that the field shows. `written` is the text that the browser has made of this value, for
   * example without line breaks.
   */
  private recorded: string | undefined;
  private written = '';

  render(_text: FieldText): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [text]: [FieldText]): unknown {
    this.field ??= this.attach(element as Field);
    this.text = text;
    const isTyping = text.onEnter && this.isChanged && element === document.activeElement;
    if (!isTyping) this.show();
    return noChange;
  }

  private get isChanged(): boolean {
    return this.field?.value !== this.written;
  }

  private attach(field: Field): Field {
    texts.set(field, this);
    // Browsers must not store and suggest typed texts, because they can be names of patients.
    field.autocomplete = 'off';
    const onInput = (event: Event) => {
      const { filter } = this.text;
      // Words that a keyboard composes step by step, for example in Japanese, are filtered when they are complete.
      if (filter && !(event as InputEvent).isComposing) filterText(field, filter);
      if (!this.text.onEnter) this.handOver();
      else this.text.onType?.(field.value);
    };
    for (const type of ['input', 'compositionend']) field.addEventListener(type, onInput);
    for (const type of ['change', 'blur']) field.addEventListener(type, () => this.handOver());
    return field;
  }

  private show(): void {
    const { value } = this.text;
    if (!this.field || (value === this.recorded && !this.isChanged)) return;
    this.write(value);
  }

  private write(value: string): void {
    if (!this.field) return;
    // Writing an equal text would move the caret.
    if (this.field.value !== value) this.field.value = value;
    this.recorded = value;
    this.written = this.field.value;
  }

  /**
   * Reports the text if the user has changed it. While the user may still be typing (`isLeft` is false), an invalid
   * text is not refused.
   */
  handOver(isLeft = true): void {
    const { field, text } = this;
    if (!field || !this.isChanged) return;
    const typed = field.value;
    if (!isLeft && text.read && text.read(typed) === undefined) return;
    const { value, onType, onEnter, read } = text;
    if (!onEnter) {
      this.write(typed);
      onType?.(typed);
      return;
    }
    const entered = read ? read(typed) : typed;
    this.write(entered ?? value);
    onType?.(field.value);
    if (entered === undefined) refuse(field, typed);
    // Show the record's value afterwards, because `onEnter` may have stored something else.
    else if (entered !== value)
      void tryCatch(() => onEnter(entered)).then(() => this.isChanged || this.show());
  }
}

/** For an input or a textarea: `<input id="…" ${textField({ value, onType })} />`. */
export const textField = directive(TextDirective);

/** Reports the text that is being typed, as if the user had left the field. */
export function settleText(): void {
  if (document.activeElement) texts.get(document.activeElement)?.handOver();
}

/** Stores typed text when the user leaves the app, because the phone may then end the app. */
export function keepTyped(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'hidden') return;
    if (document.activeElement) texts.get(document.activeElement)?.handOver(false);
    noteUnsaved();
  });
}

interface Mark {
  /** The user chooses one radio button of each group. */
  readonly group?: string;
  readonly isOn: boolean;
  /** Called at each tap, even if the radio button was already chosen. */
  readonly onTap: (isOn: boolean) => unknown;
}

const marks = new WeakMap<Element, MarkDirective>();

class MarkDirective extends Directive {
  private button: HTMLInputElement | undefined;
  private mark: Mark = { isOn: false, onTap: () => undefined };

  render(_mark: Mark): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [mark]: [Mark]): unknown {
    this.button ??= this.attach(element as HTMLInputElement);
    this.mark = mark;
    const { group = '' } = mark;
    // If this button moves to another group, remove its old name first. Otherwise, checking this button would uncheck
    // the other buttons of the old group.
    if (this.button.name !== group) this.button.name = '';
    this.show();
    if (this.button.name !== group) this.button.name = group;
    return noChange;
  }

  private attach(button: HTMLInputElement): HTMLInputElement {
    marks.set(button, this);
    button.addEventListener('click', () => {
      const { checked } = button;
      void tryCatch(() => this.mark.onTap(checked)).then(() => this.showGroup());
    });
    return button;
  }

  private show(): void {
    if (this.button) this.button.checked = this.mark.isOn;
  }

  /**
   * Sets all buttons of the group from the record. If the page has refused the choice, the former button is chosen
   * again.
   */
  private showGroup(): void {
    this.show();
    const { group } = this.mark;
    if (group) for (const button of document.getElementsByName(group)) marks.get(button)?.show();
  }
}

/** For a checkbox or a radio button: `<input type="checkbox" ${markField({ isOn, onTap })} />`. */
export const markField = directive(MarkDirective);

interface NumberWheel {
  readonly id: string;
  readonly name: string;
  readonly value: number;
  /** The highest number. The lowest is 1. */
  readonly most: number;
  readonly onChoose: (value: number) => unknown;
}

/** Lets the user choose a number from a list, which phones show as a wheel. */
export function numberWheel({ id, name, value, most, onChoose }: NumberWheel): TemplateResult {
  const choices = Array.from({ length: Math.max(most, value) }, (_, index) => index + 1);
  const choose = ({ target }: Event) => tryCatch(() => onChoose(Number((target as HTMLSelectElement).value)));
  return html`<select id=${id} class="units" aria-label=${name} @change=${choose}>
    ${choices.map((one) => html`<option value=${one} .selected=${live(one === value)}>${one}</option>`)}
  </select>`;
}

/**
 * Reports typed text before a button is pressed, because on some phones the field keeps the focus. If the text is
 * invalid, ignores the tap. Otherwise, the button could save the former value before the user notices the refusal.
 */
function settleBeforeClick(event: MouseEvent): void {
  if (event.target !== document.activeElement) settleText();
  if (!refused) return;
  event.preventDefault();
  event.stopPropagation();
  refused.focus();
  refused.scrollIntoView({ block: 'center' });
  refused = undefined;
}

export function keepRefusedInSight(): void {
  const capture = { capture: true };
  const forget = () => (refused = undefined);
  for (const type of ['pointerdown', 'keydown']) document.addEventListener(type, forget, capture);
  document.addEventListener('click', settleBeforeClick, capture);
}
