/**
 * Shows the product systems of one category: first the requested systems with their quantities, and then all other
 * systems.
 */
import { html, nothing } from 'lit-html';
import { areSystemsLocked } from '../../bl/case/lockedFields.ts';
import type { Named, OpenCase } from '../../bl/case/openCase.ts';
import {
  addSystem,
  readSystems,
  removeSystem,
  setSystemQuantity,
  systemsOf,
} from '../../bl/case/productSystems.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import type { ProdSystemCat } from '../../database/lists/prodSystemCats.ts';
import { numberWheel } from '../fields.ts';
import { icons } from '../icons.ts';
import { emptyRow, searchField } from '../rows.ts';
import { type CasePage, casePage } from './casePage.ts';
import { showKitProfile } from './kitProfile.ts';
import { comparable } from './pickerPage.ts';

interface Products {
  readonly category: ProdSystemCat | undefined;
  /** A system that the user removes from the case stays in this list. */
  readonly systems: readonly Named[];
  readonly search: string;
}

const mostUnits = 25;

const profileButton = (openCase: OpenCase, system: Named) =>
  html`<button id="btn_showitems_${system.id}" class="plain" type="button"
    @click=${() => tryCatch(() => showKitProfile(openCase, system))}>${label('lbl_show_items')}</button>`;

function selectedRow(
  openCase: OpenCase,
  category: Named,
  system: Named,
  quantity: number,
  isLocked: boolean,
) {
  if (isLocked) {
    return html`<li class="line"><span class="itemText">${system.name}</span><output>\u00D7${quantity}</output></li>`;
  }
  return html`<li class="line product">
    <span class="itemText">${system.name}</span>
    ${numberWheel({
      id: `btn_productquantity_${system.id}`,
      name: `${label('lbl_quantity')} ${system.name}`,
      value: quantity,
      most: mostUnits,
      onChoose: (units) => setSystemQuantity(openCase, category, system, units),
    })}
    <button id="btn_delete_${system.id}" class="icon trashDeleteIcon" type="button"
      aria-label="${label('lbl_delete')} ${system.name}"
      @click=${() => removeSystem(openCase, category, system)}>${icons.trash}</button>
    ${profileButton(openCase, system)}
  </li>`;
}

const offeredRow = (openCase: OpenCase, category: Named, system: Named, isLocked: boolean) =>
  html`<li class="line product">
    <span class="itemText">${system.name}</span>
    ${
      isLocked
        ? nothing
        : html`<button id="btn_select_${system.id}" class="secondary" type="button"
              @click=${() => addSystem(openCase, category, system)}>${label('lbl_select')}</button>
            ${profileButton(openCase, system)}`
    }
  </li>`;

export const productsPage: CasePage<Products> = casePage<Products>({
  id: 'caseDetailList_productsSystemsCategory_products',
  record: { category: undefined, systems: [], search: '' },
  backId: 'backBtnCaseDetailList_productsSystemsCategory_products',
  body(openCase, { category, systems, search }) {
    if (!category) return html``;
    const isLocked = areSystemsLocked(openCase);
    const quantities = new Map(
      systemsOf(openCase, category.id).map(({ id, quantity }) => [String(id), quantity]),
    );
    const selected = systems.filter(({ id }) => quantities.has(String(id)));
    const wanted = comparable(search);
    const offered = systems.filter(
      ({ id, name }) => !quantities.has(String(id)) && comparable(name).includes(wanted),
    );
    return html`<div class="content">
      <h2 id="a_selected_prod_systems">${label('a_selected_prod_systems')}</h2>
      <ul id="ulProductSystemsSelected" class="list">
        ${selected.map((system) =>
          selectedRow(openCase, category, system, quantities.get(String(system.id)) ?? 0, isLocked),
        )}
        ${emptyRow(selected, 'lbl_Select_a_product_system')}
      </ul>
      <h2 id="a_available_prod_systems">${label('a_available_prod_systems')}</h2>
      ${searchField('txt_narrow_result', search, (text) => productsPage.change({ search: text }))}
      <ul id="ulProductSystemsAvailable" class="list">
        ${offered.map((system) => offeredRow(openCase, category, system, isLocked))}
        ${emptyRow(offered)}
      </ul>
    </div>`;
  },
  async read(openCase) {
    const { category } = productsPage.record;
    return category ? { systems: await readSystems(openCase, category) } : {};
  },
});

export const openProducts = (openCase: OpenCase, category: ProdSystemCat): void =>
  productsPage.open(openCase, { category });
