/**
 * The one way in which a text, a box or a choice stands on a page. It shows what its record holds, whatever the browser
 * has kept of the record before, and hands over every change, however it came: typed, pasted, filtered, filled in by the
 * phone, or scanned.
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

interface Text {
  readonly value: string;
  /** What remains of a text while it is typed. */
  readonly filter?: ((text: string) => string) | undefined;
  /** What the field shows, key by key. */
  readonly onType?: ((text: string) => unknown) | undefined;
  /**
   * For a text that counts when its user leaves the field, or presses something. Until then nothing replaces it. Without
   * this the record follows each key.
   */
  readonly onEnter?: (text: string) => unknown;
  /** The form in which a text is entered. Nothing refuses it: the field shows its value again. */
  readonly read?: (text: string) => string | undefined;
}

/** The caret stays behind the text that stood before it; e-mail fields do not tell where theirs is. */
export function filterText(field: Field, filter: (text: string) => string): boolean {
  const filtered = filter(field.value);
  if (filtered === field.value) return false;
  const caret = field.selectionStart;
  const before = caret === null ? '' : filter(field.value.slice(0, caret));
  field.value = filtered;
  if (caret !== null) field.setSelectionRange(before.length, before.length);
  return true;
}

/** The field whose text was refused since the user last pressed anything. */
let refused: Field | undefined;

/** The user sees and hears it. */
function refuse(field: Field, text: string): void {
  refused = field;
  playBeside('audio/beep-invalid.mp3');
  toastMsg.showMsg(message('msgEntryNotPossible', text));
}

const texts = new WeakMap<Element, TextDirective>();

class TextDirective extends Directive {
  private field: Field | undefined;
  private text: Text = { value: '' };
  /** What the record held when the field was last brought up to date, and how the field says it. */
  private recorded: string | undefined;
  private written = '';

  render(_text: Text): unknown {
    return noChange;
  }

  override update({ element }: ElementPart, [text]: [Text]): unknown {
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
    // A browser would note down what was typed, for the next visit or the next user. It may be a patient, or a secret.
    field.autocomplete = 'off';
    const onInput = (event: Event) => {
      const { filter } = this.text;
      // A word that a keyboard is still composing is filtered once it is complete.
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
    // The caret stays where it is.
    if (this.field.value !== value) this.field.value = value;
    this.recorded = value;
    this.written = this.field.value;
  }

  /** `isLeft`: otherwise the user may type on, and nothing is refused yet. */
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
    // The record may take something else, or nothing.
    else if (entered !== value)
      void tryCatch(() => onEnter(entered)).then(() => this.isChanged || this.show());
  }
}

/** For an input or a textarea: `<input id="…" ${textField({ value, onType })} />`. */
export const textField = directive(TextDirective);

/** Hands over what is being typed, as if its user had left the field. */
export function settleText(): void {
  if (document.activeElement) texts.get(document.activeElement)?.handOver();
}

/** The phone may end an app that is hidden. */
export function keepTyped(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'hidden') return;
    if (document.activeElement) texts.get(document.activeElement)?.handOver(false);
    noteUnsaved();
  });
}

interface Mark {
  /** The same for all radio buttons of which one is chosen. */
  readonly group?: string;
  readonly isOn: boolean;
  /** A tap on a radio button chooses it, also when it was chosen already. */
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
    // A browser leaves one of a group marked. A button that goes on to another group must first have left its own, and
    // come into the other one as it is to be there.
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

  /** The tap has moved the mark, and the record may not have followed. */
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
  /** The choices begin with 1. */
  readonly most: number;
  readonly onChoose: (value: number) => unknown;
}

/** Phones show the choices of such a field as a wheel. */
export function numberWheel({ id, name, value, most, onChoose }: NumberWheel): TemplateResult {
  const choices = Array.from({ length: Math.max(most, value) }, (_, index) => index + 1);
  const choose = ({ target }: Event) => tryCatch(() => onChoose(Number((target as HTMLSelectElement).value)));
  return html`<select id=${id} class="units" aria-label=${name} @change=${choose}>
    ${choices.map((one) => html`<option value=${one} .selected=${live(one === value)}>${one}</option>`)}
  </select>`;
}

/**
 * A phone need not take the focus out of a field when a button is pressed. And a button that was pressed right behind a
 * text that was refused would save or leave without it: the user first sees what stands there now.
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
