/**
 * The page on which the user chooses the physician of a case: one of the representative's physicians, or a physician
 * from the public registry.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { choosePhysician } from '../../bl/case/caseChoices.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { chooseRegistryPhysician } from '../../bl/case/registryPhysician.ts';
import { requestFor } from '../../bl/case/requiredFields.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { physician } from '../../bl/lists/referenceLookUps.ts';
import { errorAlert, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import {
  type RegisteredPhysician,
  type RegistrySearch,
  searchRegistry,
} from '../../synchronization/lists/physicianRegistry.ts';
import { textField } from '../fields.ts';
import { casePage } from './casePage.ts';
import { narrowRows, type Picked, type PickerRow, pickerBody, pickerRows } from './pickerPage.ts';

interface LookUp {
  readonly isOpen: boolean;
  readonly search: RegistrySearch;
  readonly isSearching: boolean;
  /** The physicians that the registry has found. Undefined until the first search has ended. */
  readonly found: readonly RegisteredPhysician[] | undefined;
}

interface Physicians extends Picked {
  readonly lookUp: LookUp;
}

const closed: LookUp = {
  isOpen: false,
  search: { number: '', first_name: '', last_name: '', city: '', state: '' },
  isSearching: false,
  found: undefined,
};

const fields: readonly (readonly [name: keyof RegistrySearch, id: string])[] = [
  ['number', 'txt_NPPESId'],
  ['first_name', 'txt_PFirstName'],
  ['last_name', 'txt_PLastName'],
  ['city', 'txt_City'],
  ['state', 'txt_State'],
];

const change = (lookUp: Partial<LookUp>) =>
  physicianPage.change({ lookUp: { ...physicianPage.record.lookUp, ...lookUp } });

function requireOnline(): void {
  if (!isOnline()) throw new NumberedError(2042, message('msgLookUpPhysician'));
}

function openLookUp(): void {
  requireOnline();
  change({ isOpen: true });
}

/** Searches the registry. The answer is ignored if the user has left the page. */
async function search(event: Event): Promise<void> {
  event.preventDefault();
  requireOnline();
  const { search: entered } = physicianPage.record.lookUp;
  if (Object.values(entered).every((value) => value.trim() === '')) {
    throw new NumberedError(2047, message('msgMissingRequiredFields'));
  }
  const isStillHere = pageFramework.thisVisit();
  change({ isSearching: true });
  try {
    const found = await failingWith([2044, 'msgAnErrorhasOccured'], () => searchRegistry(entered));
    if (!isStillHere()) return;
    change({ found: found ?? [] });
    if (!found) throw new NumberedError(2043, message('msgNoPhysicianFound'));
  } catch (error) {
    if (isStillHere()) throw error;
  } finally {
    if (isStillHere()) change({ isSearching: false });
  }
}

/** Warns the user if several physicians in the list have the same provider number. */
function warnOfTwins(
  rows: readonly { readonly number: string | null }[],
  number: string,
  name: string,
): void {
  if (number && rows.filter((row) => row.number === number).length > 1) {
    void errorAlert(3000, `${message('msgInfoValidateNPI')}${name}`);
  }
}

const isChosen = ({ record }: OpenCase, id: string | number) => isSameId(record.physician.id, id);

function registryRows(openCase: OpenCase, found: readonly RegisteredPhysician[]): readonly PickerRow[] {
  return found.map((one) => ({
    id: one.number,
    name: one.fullName,
    note: one.field,
    value: one.number,
    isChosen: () => isChosen(openCase, one.number),
    onChoose() {
      warnOfTwins(found, one.number, one.fullName);
      return chooseRegistryPhysician(openCase, one);
    },
  }));
}

async function ownRows(openCase: OpenCase): Promise<readonly PickerRow[]> {
  const { record, branch } = openCase;
  // Without a hospital the list is empty, because the physicians depend on the hospital's branch.
  if (!record.hospital.id) return [];
  const found = await physician.selectPhysicianBySalesRepAndBranchId(record.salesRep.id, branch.id);
  const rows = found.map(({ id, fullName, nationalProviderId }) => ({
    id,
    name: fullName,
    number: nationalProviderId ?? '',
  }));
  return rows.map(({ id, name, number }) => ({
    id: String(id),
    name,
    value: number,
    isChosen: () => isChosen(openCase, id),
    onChoose() {
      warnOfTwins(rows, number, name);
      return choosePhysician(openCase, { id, name });
    },
  }));
}

function lookUpPanel(openCase: OpenCase, { lookUp, search: narrow }: Physicians): TemplateResult {
  const enter = (name: keyof RegistrySearch) => (text: string) =>
    change({ search: { ...physicianPage.record.lookUp.search, [name]: text } });
  return html`
    ${
      lookUp.isOpen
        ? html`<form class="lookUp" @submit=${(event: Event) => tryCatch(() => search(event))}>
            ${fields.map(
              ([name, id]) => html`<input id=${id} class="search" type="text" autocorrect="off"
                spellcheck="false" enterkeyhint="search" placeholder=${label(id)} aria-label=${label(id)}
                ${textField({ value: lookUp.search[name], onType: enter(name) })} />`,
            )}
            <button id="btnOpenAddNewPhysicianSearch" class="primary" type="submit" ?disabled=${lookUp.isSearching}>
              ${label(lookUp.isSearching ? 'lbl_loading' : 'btnOpenAddNewPhysicianSearch')}
            </button>
          </form>`
        : nothing
    }
    ${
      lookUp.found
        ? html`<h2>NPI Search Results</h2>
            ${pickerRows('ulPhysicianNPPESResults', narrowRows(registryRows(openCase, lookUp.found), narrow))}`
        : nothing
    }
  `;
}

function headerButton({ settings }: OpenCase, { isOpen }: LookUp): TemplateResult | undefined {
  if (!settings.isNationalProviderIdEnabled) return undefined;
  const id = isOpen ? 'btnCloseAddNewPhysician' : 'btnOpenAddNewPhysician';
  const tap = () => tryCatch(isOpen ? () => change({ isOpen: false }) : openLookUp);
  return html`<button id=${id} class="action" type="button" @click=${tap}>${label(id)}</button>`;
}

const picker = {
  heading: 'a_physician',
  valueHeading: 'a_npi',
  listId: 'ulCaseDetailListPhysician',
  searchId: 'txt_physician_narrow_result',
};

export const physicianPage = casePage<Physicians>({
  id: 'caseDetailList_physician',
  record: { rows: [], search: '', lookUp: closed },
  backId: 'btnCaseDetailListPhysicianBack',
  action: (openCase, { lookUp }) => headerButton(openCase, lookUp),
  body: (openCase, picked) => html`<div class="content">
    ${lookUpPanel(openCase, picked)}
    ${pickerBody(
      picker,
      picked,
      (search) => physicianPage.change({ search }),
      requestFor(openCase.record, 'hospital'),
    )}
  </div>`,
  read(openCase) {
    physicianPage.change({ rows: [], search: '', lookUp: closed });
    return ownRows(openCase).then((rows) => ({ rows }));
  },
});
