/** The rows of which most pages are made, and the texts that carry their label's key as class or id. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { readAmount } from '../core/amounts.ts';
import { tryCatch } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { markField, textField } from './fields.ts';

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
  readonly onTurn: (isOn: boolean) => unknown;
}

export const switchRow = ({ id, name, isOn, isGreyed, onTurn }: SwitchRow): TemplateResult =>
  html`<li>
    <label class="row">
      ${name}<span class="value"></span>
      <input id=${id} type="checkbox" role="switch" ?disabled=${isGreyed} ${markField({ isOn, onTap: onTurn })} />
    </label>
  </li>`;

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
      <input id=${id} type="radio" ${markField({ group, isOn: isChosen, onTap: onChoose })} />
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
  /** What the field shows, key by key. */
  readonly onType?: (text: string) => unknown;
  /** The user has left the field. */
  readonly onChange: (value: string) => unknown;
}

/** Takes a short text, which stands where other rows have their values. */
export function fieldRow(row: FieldRow): TemplateResult {
  const { id, name, value, maxLength, isRequired, isNumber, filter, isLocked, onType, onChange } = row;
  const read = (typed: string) => {
    const text = typed.trim();
    if (isRequired && text === '') return value;
    // Without its point "2.5" would be 25. A longer number is a barcode.
    const isOther = isNumber && (/\D/.test(text) || text.length > (maxLength ?? text.length));
    return isOther ? undefined : row.read ? row.read(text) : text;
  };
  // Cut short, a scanned barcode would be a number like any other.
  const cutAt = isNumber ? nothing : (maxLength ?? nothing);
  return html`<li class="row">
    <label for=${id}>${name}</label>
    <input id=${id} class="value" type="text" maxlength=${cutAt} inputmode=${row.keys ?? (isNumber ? 'numeric' : 'text')}
      autocorrect="off" spellcheck="false" enterkeyhint="done"
      placeholder=${isLocked ? nothing : label('msgEnter')} data-takes-scans=${row.takesScans ? 'focused' : nothing}
      ?disabled=${isLocked} ${textField({ value, filter, read, onType, onEnter: onChange })} />
  </li>`;
}

interface AmountRow extends Pick<FieldRow, 'id' | 'name' | 'isRequired' | 'isLocked' | 'onType'> {
  readonly value: number | undefined;
  readonly most?: number;
  /** The user has left the field. Nothing when it is empty. */
  readonly onChange: (amount: number | undefined) => unknown;
}

/** Takes an amount of money. */
export const amountRow = ({ value, most = Infinity, onChange, ...row }: AmountRow): TemplateResult =>
  fieldRow({
    ...row,
    value: value?.toFixed(2) ?? '',
    keys: 'decimal',
    read(text) {
      const amount = readAmount(text);
      return text && (amount === undefined || amount > most ? undefined : amount.toFixed(2));
    },
    onChange: (text) => onChange(readAmount(text)),
  });

/** What a list says that has no rows. */
export const emptyRow = (rows: readonly unknown[], key = 'lbl_nothing_found_to_display') =>
  rows.length === 0 ? html`<li class="empty">${label(key)}</li>` : nothing;

/** What is typed narrows the list below it at once. */
export const searchField = (id: string, search: string, onType: (text: string) => void): TemplateResult =>
  html`<input id=${id} class="search" type="search" autocorrect="off" spellcheck="false"
    enterkeyhint="search" placeholder=${label('txt_narrow_result')} aria-label=${label('txt_narrow_result')}
    ${textField({ value: search, onType })} />`;
