/** Markup for the rows of most pages, and for labels. The element of a label has the label's key as its class or id. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { readAmount } from '../core/amounts.ts';
import { tryCatch } from '../core/dialogs.ts';
import { label } from '../core/labels.ts';
import { type FieldText, markField, textField } from './fields.ts';

export const classLabel = (key: string): TemplateResult => html`<span class=${key}>${label(key)}</span>`;
export const idLabel = (key: string): TemplateResult => html`<span id=${key}>${label(key)}</span>`;

interface TapRow {
  readonly id: string;
  readonly name: unknown;
  readonly value?: unknown;
  readonly valueId?: string;
  /** "next" if a tap opens another page, "danger" if it deletes something. */
  readonly kind?: 'next' | 'danger';
  /** True if the row is visible but disabled. */
  readonly isGreyed?: boolean;
  readonly onTap: () => unknown;
}

interface ValueRow extends Pick<TapRow, 'name' | 'value' | 'valueId'> {
  readonly id?: string;
}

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
  /** The user chooses one row of each group. */
  readonly group: string;
  readonly name: unknown;
  readonly isChosen: boolean;
  readonly onChoose: () => unknown;
}

/** A row with a radio button. The surrounding list must be a `choiceList`, or have the role "radiogroup". */
export function choiceRow({ id, group, name, isChosen, onChoose }: ChoiceRow): TemplateResult {
  return html`<li id="${id}Li" role="none">
    <label class="row">${name}<span class="value"></span>
      <input id=${id} type="radio" ${markField({ group, isOn: isChosen, onTap: onChoose })} />
    </label>
  </li>`;
}

/** `heading` is the key of the label above the list. */
export const choiceList = (
  heading: string,
  id: string,
  rows: readonly TemplateResult[],
): TemplateResult => html`
  <h2 id=${heading}>${label(heading)}</h2>
  <ul id=${id} class="list" role="radiogroup" aria-labelledby=${heading}>${rows}</ul>
`;

interface FieldRow extends Pick<FieldText, 'value' | 'filter' | 'onType' | 'read'> {
  readonly id: string;
  readonly name: string;
  readonly maxLength?: number;
  /** If true, a field that the user empties shows its former value again. */
  readonly isRequired?: boolean;
  readonly isNumber?: boolean;
  /** The phone's keyboard. By default, it has digits for numbers and letters for texts. */
  readonly keys?: 'decimal';
  /** True if the user can scan barcodes into the field. */
  readonly takesScans?: boolean;
  readonly isLocked?: boolean;
  /** Called when the user leaves the changed field. */
  readonly onChange: (value: string) => unknown;
}

export function fieldRow(row: FieldRow): TemplateResult {
  const { id, name, value, maxLength, isRequired, isNumber, filter, isLocked, onType, onChange } = row;
  const read = (typed: string) => {
    const text = typed.trim();
    if (isRequired && text === '') return value;
    // Refuse a number that contains other characters than digits. Removing the point would turn "2.5" into "25". Also
    // refuse more than `maxLength` digits, because they are a scanned barcode.
    const isOther = isNumber && (/\D/.test(text) || text.length > (maxLength ?? text.length));
    return isOther ? undefined : row.read ? row.read(text) : text;
  };
  // Do not let the browser cut a number to `maxLength`, because the beginning of a scanned barcode would look valid.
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
  /** `amount` is undefined if the field is empty. */
  readonly onChange: (amount: number | undefined) => unknown;
}

/** A row with a field for an amount of money. */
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

/** Shown in a list without rows. */
export const emptyRow = (rows: readonly unknown[], key = 'lbl_nothing_found_to_display') =>
  rows.length === 0 ? html`<li class="empty">${label(key)}</li>` : nothing;

export const searchField = (id: string, search: string, onType: (text: string) => void): TemplateResult =>
  html`<input id=${id} class="search" type="search" autocorrect="off" spellcheck="false"
    enterkeyhint="search" placeholder=${label('txt_narrow_result')} aria-label=${label('txt_narrow_result')}
    ${textField({ value: search, onType })} />`;
