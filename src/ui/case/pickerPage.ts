/**
 * Builds a page on which the user chooses one of many names, for example a hospital. The user filters the names by
 * typing.
 */
import './pickerPage.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { requestFor } from '../../bl/case/requiredFields.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { label } from '../../core/labels.ts';
import { inParts } from '../../core/lists.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { searchText } from '../../core/searchText.ts';
import { inSight } from '../inSight.ts';
import type { Page } from '../page.ts';
import { choiceRow, idLabel, searchField } from '../rows.ts';
import { casePage, type Opened } from './casePage.ts';

export interface PickerRow {
  readonly id: string;
  readonly name: string;
  /** A text below the name. The search finds only names. */
  readonly note?: string;
  /** A text at the end of the row, such as the number of a physician. */
  readonly value?: string;
  readonly isChosen: () => boolean;
  /** The page is closed afterwards, unless this function throws. */
  readonly onChoose: () => unknown;
}

export const comparable = (text: string) => searchText(replaceBrokenJSON(text)).toUpperCase();

const comparableNames = new WeakMap<PickerRow, string>();

/** Keeps the comparable names, because each typed letter searches thousands of names. */
function comparableName(row: PickerRow): string {
  const known = comparableNames.get(row) ?? comparable(row.name);
  comparableNames.set(row, known);
  return known;
}

export function narrowRows(rows: readonly PickerRow[], search: string): readonly PickerRow[] {
  const wanted = comparable(search);
  return wanted === '' ? rows : rows.filter((row) => comparableName(row).includes(wanted));
}

async function choose({ onChoose }: PickerRow): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  await onChoose();
  if (isStillHere()) pageFramework.goBack();
}

function pickerRow(group: string, row: PickerRow): TemplateResult {
  const { id, name, note, value, isChosen } = row;
  return choiceRow({
    id: `${group}${id}`,
    group,
    name: html`<span class="named">
      <span>${name}${note && html`<small>${note}</small>`}</span>${value && html`<strong>${value}</strong>`}
    </span>`,
    isChosen: isChosen(),
    onChoose: () => choose(row),
  });
}

export function pickerRows(
  listId: string,
  rows: readonly PickerRow[],
  nothingFound = label('lbl_nothing_found_to_display'),
): TemplateResult {
  return html`<div id=${listId} class="list" role="radiogroup">
    ${inParts(rows, 50).map(
      (part) =>
        html`<ul class="names" role="none" ${inSight(part.length, () => part.map((row) => pickerRow(listId, row)))}></ul>`,
    )}
    ${rows.length === 0 ? html`<p class="empty">${nothingFound}</p>` : nothing}
  </div>`;
}

interface Picker {
  /** The key of the heading's label, which is also the id of the heading. */
  readonly heading: string;
  /** The label key of a second heading, above the values at the end of the rows. */
  readonly valueHeading?: string;
  readonly listId: string;
  readonly searchId: string;
}

export interface Picked {
  readonly rows: readonly PickerRow[];
  readonly search: string;
}

/** If the list is empty, shows `request`, for example "Please select Hospital." */
export function pickerBody(
  { heading, valueHeading, listId, searchId }: Picker,
  { rows, search }: Picked,
  onSearch: (search: string) => void,
  request?: string,
): TemplateResult {
  const narrow = (text: string) => {
    onSearch(text);
    // Scroll up to the first of the remaining names.
    document.getElementById(searchId)?.previousElementSibling?.scrollIntoView({ block: 'nearest' });
  };
  return html`
    <h2 class="columns">${idLabel(heading)}${valueHeading && idLabel(valueHeading)}</h2>
    ${searchField(searchId, search, narrow)}
    ${pickerRows(listId, narrowRows(rows, search), request)}
  `;
}

interface Description extends Picker {
  readonly id: string;
  readonly backId: string;
  readonly read: (openCase: OpenCase) => Promise<readonly PickerRow[]>;
  /** The field that must have a value before there are any rows. */
  readonly dependsOn?: 'salesRep' | 'hospital';
}

export function pickerPage({ id, backId, read, dependsOn, ...picker }: Description): Page<Picked & Opened> {
  const self = casePage<Picked>({
    id,
    record: { rows: [], search: '' },
    backId,
    body({ record }, picked) {
      const request = dependsOn && requestFor(record, dependsOn);
      return html`<div class="content">
        ${pickerBody(picker, picked, (search) => self.change({ search }), request)}
      </div>`;
    },
    read(openCase) {
      self.change({ rows: [], search: '' });
      return read(openCase).then((rows) => ({ rows }));
    },
  });
  return self;
}
