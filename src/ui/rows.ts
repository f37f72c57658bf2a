/** The rows of which most pages are made, and the texts that carry their label's key as class or id. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { readAmount } from '../core/amounts.ts';
import { tryCatch } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { message } from '../core/messages.ts';
import { toastMsg } from '../core/toastMsg.ts';
import { playBeside } from '../platform/sounds.ts';

export const classLabel = (key: string): TemplateResult => html`<span class=${key}>${label(key)}</span>`;
export const idLabel = (key: string): TemplateResult => html`<span id=${key}>${label(key)}</span>`;

interface TapRow {
  readonly id: string;
  readonly name: unknown;
  readonly value?: unknown;
  readonly valueId?: string;
  /** "next" leads to another page, "danger" destroys something; others do their work here. */
  readonly kind?: 'next' | 'danger';
  /** Shown, but not for use now. */
  readonly isGreyed?: boolean;
  readonly onTap: () => unknown;
}

interface ValueRow extends Pick<TapRow, 'name' | 'value' | 'valueId'> {
  readonly id?: string;
}

/** Only tells something. */
export const valueRow = ({ id, name, value, valueId }: ValueRow): TemplateResult =>
  html`<li id=${id ?? nothing} class="row">${name}<span id=${valueId ?? nothing} class="value">${value}</span></li>`;

export function tapRow({ id, name, value, valueId, kind, isGreyed, onTap }: TapRow): TemplateResult {
  return html`<li>
    <button id=${id} class="row ${kind ?? ''}" type="button" ?disabled=${isGreyed} @click=${() => tryCatch(onTap)}>
      ${name}<span id=${valueId ?? nothing} class="value">${value}</span>
    </button>
  </li>`;
}

interface SwitchRow {
  readonly id: string;
  readonly name: unknown;
  readonly isOn: boolean;
  readonly isGreyed?: boolean;
  /** Draws the page; until then the switch stands as the record has it. */
  readonly onTurn: (isOn: boolean) => unknown;
}

export function switchRow({ id, name, isOn, isGreyed, onTurn }: SwitchRow): TemplateResult {
  const turn = (event: Event) => {
    const box = event.target as HTMLInputElement;
    const wanted = box.checked;
    box.checked = isOn;
    void tryCatch(() => onTurn(wanted));
  };
  return html`<li>
    <label class="row">
      ${name}<span class="value"></span>
      <input id=${id} type="checkbox" role="switch" .checked=${isOn} ?disabled=${isGreyed} @change=${turn} />
    </label>
  </li>`;
}

interface ChoiceRow {
  readonly id: string;
  /** The same for all rows of which one is chosen. */
  readonly group: string;
  readonly name: unknown;
  readonly isChosen: boolean;
  readonly onChoose: () => unknown;
}

/** Stands in a `choiceList`, or another list with the role "radiogroup". */
export function choiceRow({ id, group, name, isChosen, onChoose }: ChoiceRow): TemplateResult {
  return html`<li id="${id}Li" role="none">
    <label class="row">${name}<span class="value"></span>
      <input id=${id} type="radio" name=${group} .checked=${live(isChosen)} @click=${() => tryCatch(onChoose)} />
    </label>
  </li>`;
}

/** Rows of which one is chosen, under the label of that key. */
export const choiceList = (
  heading: string,
  id: string,
  rows: readonly TemplateResult[],
): TemplateResult => html`
  <h2 id=${heading}>${label(heading)}</h2>
  <ul id=${id} class="list" role="radiogroup" aria-labelledby=${heading}>${rows}</ul>
`;

interface FieldRow {
  readonly id: string;
  readonly name: string;
  readonly value: string;
  readonly maxLength?: number;
  /** An empty field is no answer: it shows its value again. */
  readonly isRequired?: boolean;
  readonly isNumber?: boolean;
  /** The keys that a phone offers, where they do not follow from the rest. */
  readonly keys?: 'decimal';
  /** The form in which an entered text stands. Nothing refuses it: the field shows its value again. */
  readonly read?: (text: string) => string | undefined;
  /** It keeps the characters of barcodes. */
  readonly takesScans?: boolean;
  /** What remains of a text while it is typed. */
  readonly filter?: (text: string) => string;
  readonly isLocked?: boolean;
  /** The user has left the field. */
  readonly onChange: (value: string) => unknown;
}

const keep =
  (filter: (text: string) => string) =>
  ({ target }: Event) => {
    const field = target as HTMLInputElement;
    const kept = filter(field.value);
    if (kept !== field.value) field.value = kept;
  };

/** The user sees and hears that the field shows its value again. */
function tellRefusal(text: string): void {
  playBeside('audio/beep-invalid.mp3');
  toastMsg.showMsg(message('msgEntryNotPossible', text));
}

/** Takes a short text, which stands where other rows have their values. */
export function fieldRow(row: FieldRow): TemplateResult {
  const { id, name, value, maxLength, isRequired, isNumber, filter, isLocked, onChange } = row;
  const onLeave = ({ target }: Event) => {
    const field = target as HTMLInputElement;
    const text = field.value.trim();
    // Without its point "2.5" would be 25. A longer number is a barcode.
    const isOther = isNumber && (/\D/.test(text) || text.length > (maxLength ?? text.length));
    const entered = isOther ? undefined : row.read ? row.read(text) : text;
    if (entered === undefined) tellRefusal(text);
    const isAnswer = entered !== undefined && !(isRequired && entered === '');
    field.value = isAnswer ? entered : value;
    if (isAnswer) void tryCatch(() => onChange(entered));
  };
  // Cut short, a scanned barcode would be a number like any other.
  const cutAt = isNumber ? nothing : (maxLength ?? nothing);
  return html`<li class="row">
    <label for=${id}>${name}</label>
    <input id=${id} class="value" type="text" maxlength=${cutAt} inputmode=${row.keys ?? (isNumber ? 'numeric' : 'text')}
      autocorrect="off" autocomplete="off" spellcheck="false" enterkeyhint="done"
      placeholder=${isLocked ? nothing : label('msgEnter')} data-takes-scans=${row.takesScans ? 'focused' : nothing}
      .value=${value} ?disabled=${isLocked} @input=${filter ? keep(filter) : nothing}
      @change=${onLeave} />
  </li>`;
}

interface AmountRow extends Pick<FieldRow, 'id' | 'name' | 'isRequired' | 'isLocked'> {
  readonly value: number | undefined;
  /** The user has left the field. Nothing when it is empty. */
  readonly onChange: (amount: number | undefined) => unknown;
}

/** Takes an amount of money. */
export const amountRow = ({ value, onChange, ...row }: AmountRow): TemplateResult =>
  fieldRow({
    ...row,
    value: value?.toFixed(2) ?? '',
    keys: 'decimal',
    read: (text) => text && readAmount(text)?.toFixed(2),
    onChange: (text) => onChange(readAmount(text)),
  });

/** What a list says that has no rows. */
export const emptyRow = (rows: readonly unknown[], key = 'lbl_nothing_found_to_display') =>
  rows.length === 0 ? html`<li class="empty">${label(key)}</li>` : nothing;

/** What is typed narrows the list below it at once. */
export const searchField = (
  id: string,
  search: string,
  onType: (field: HTMLInputElement) => void,
): TemplateResult =>
  html`<input id=${id} class="search" type="search" autocomplete="off" autocorrect="off" spellcheck="false"
    enterkeyhint="search" placeholder=${label('txt_narrow_result')} aria-label=${label('txt_narrow_result')}
    .value=${search} @input=${({ currentTarget }: Event) => onType(currentTarget as HTMLInputElement)} />`;
