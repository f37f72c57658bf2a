/**
 * Shows what a case requests: a preference card, product systems by category, and single items. The page also has the
 * fields for shipping them from the branch of the case.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { listCards } from '../../bl/case/preferenceCards.ts';
import { countSystems, readCategories, systemsOf } from '../../bl/case/productSystems.ts';
import { countItems } from '../../bl/case/requestedItems.ts';
import { noShippingLists, readShippingLists, type ShippingLists } from '../../bl/case/shippingLists.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { ProdSystemCat } from '../../database/lists/prodSystemCats.ts';
import { classLabel, tapRow } from '../rows.ts';
import { casePage } from './casePage.ts';
import { localShippingRows } from './localShipping.ts';
import { preferenceRow } from './preferenceName.ts';
import { openProducts } from './products.ts';
import { itemRequestPage } from './requestedItems.ts';

interface Categories extends ShippingLists {
  /**
   * The categories of the procedure. Until the page has read them, these can be the categories of another procedure.
   */
  readonly categories: readonly ProdSystemCat[];
  readonly hasCards: boolean;
}

function categoryRow(openCase: OpenCase, category: ProdSystemCat): TemplateResult {
  const count = countSystems(systemsOf(openCase, category.id));
  return tapRow({
    id: `productCategory${category.id}`,
    name: html`<span>${category.name}</span>`,
    value: count > 0 ? `(${count})` : '',
    kind: 'next',
    onTap: () => openProducts(openCase, category),
  });
}

export const categoriesPage = casePage<Categories>({
  id: 'caseDetailList_productsSystemsCategory',
  record: { categories: [], hasCards: false, ...noShippingLists },
  backId: 'backBtnCaseDetailList_productsSystemsCategory',
  back: () => pageFramework.goToRight('#caseDetailList'),
  body(openCase, { categories: known, hasCards, ...lists }) {
    const { procedure } = openCase.record;
    const categories = known.filter(({ id }) => openCase.productSystemCategoryIds.includes(Number(id)));
    const heading = procedure.name
      ? `${label('lbl_Product_Systems_for')} ${procedure.name}`
      : label('a_prod_systems');
    const total = categories.flatMap(({ id }) => systemsOf(openCase, id));
    return html`<div class="content">
      ${
        hasCards
          ? html`<h2 id="a_preference">${label('a_preference')}</h2>
              <ul id="ulAllPreferenceName" class="list">${preferenceRow(openCase)}</ul>`
          : nothing
      }
      <h2 id="lblProdSystemProcedure">${heading}</h2>
      <ul id="ulAllProductSystemsAvailable" class="list">
        ${categories.map((category) => categoryRow(openCase, category))}
        ${tapRow({
          id: 'liTotalSelectedProductSystems',
          name: classLabel('lbl_totalSelectedProductSystems'),
          value: `(${countSystems(total)})`,
          valueId: 'totalSelectedProductSystems',
          kind: 'next',
          onTap: () => pageFramework.goToLeft('#caseDetailList_productsSystemsCategory_products_LB'),
        })}
      </ul>
      <h2 id="a_request_inventory_items">${label('a_request_inventory_items')}</h2>
      <ul class="list">
        ${tapRow({
          id: 'li_request_inventory_items',
          name: classLabel('lbl_request_inventory_items'),
          value: `(${countItems(openCase)})`,
          valueId: 'span_request_inventory_items',
          kind: 'next',
          onTap: () => itemRequestPage.open(openCase, {}),
        })}
      </ul>
      <h2 id="lbl_local_product_systems">${label('lbl_local_product_systems')}</h2>
      <ul id="localShippingDetails" class="list">${localShippingRows(openCase, lists)}</ul>
    </div>`;
  },
  async read(openCase) {
    const [categories, cards, lists] = await Promise.all([
      readCategories(openCase),
      listCards(openCase),
      readShippingLists(openCase),
    ]);
    return { categories, hasCards: cards.length > 0, ...lists };
  },
});
