/** The page on which the user chooses where to pick used items, and the addresses for these items. */
import { html } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { inventoryItem } from '../../bl/lists/inventoryItem.ts';
import { nowhere, placesFor, usageChoices } from '../../bl/usage/usageChoices.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { casePage } from '../case/casePage.ts';
import { choiceRow, classLabel } from '../rows.ts';
import {
  choiceLink,
  methodLink,
  typeReplenMethodPage,
  typeReplToPage,
  typeShipToPage,
} from './choicePages.ts';
import { assignedKitsPicker, catalogPicker } from './itemPickers.ts';

const sources = [
  'select_from_assigned_kits',
  'select_from_catalog',
  'select_from_inventory_location',
] as const;
type Source = (typeof sources)[number];

interface SelectionType {
  readonly source: Source | undefined;
  readonly hasKits: boolean;
}

async function chooseSource(openCase: OpenCase, source: Source): Promise<void> {
  const isOther = source !== selectionTypePage.record.source;
  selectionTypePage.change({ source });
  const choices = usageChoices(openCase);
  if (source === 'select_from_inventory_location') {
    // Reset the addresses, because each stock location has its own addresses.
    if (isOther) Object.assign(choices, { selectItems: nowhere, location: undefined });
    pageFramework.goToLeft('#caseDetailList_usage_inventory_locations');
    return;
  }
  if (!isOther) return;
  const places = await placesFor(openCase, source);
  if (selectionTypePage.record.source !== source) return;
  choices.selectItems = { ...choices.selectItems, ...places };
  selectionTypePage.draw();
}

const openPicker: Readonly<Record<Source, (openCase: OpenCase) => unknown>> = {
  select_from_assigned_kits: (openCase) => assignedKitsPicker.open(openCase, {}),
  async select_from_catalog(openCase) {
    catalogPicker.open(openCase, {});
    if ((await inventoryItem.getCount()) === 0) throw new NumberedError(2021, message('msgCatalogNotLoaded'));
  },
  select_from_inventory_location: () => pageFramework.goToLeft('#caseDetailList_usage_inventory_locations'),
};

export const selectionTypePage = casePage<SelectionType>({
  id: 'caseDetailList_selection_type',
  record: { source: undefined, hasKits: false },
  backId: 'backBtnCaseDetailList_selection_type',
  body(openCase, { source, hasKits }) {
    const choices = usageChoices(openCase);
    const offered = sources.filter((one) => hasKits || one !== 'select_from_assigned_kits');
    return html`
      <div class="content">
        <h2 class="a_selection_type">${label('a_selection_type')}</h2>
        <ul class="list" role="radiogroup" aria-label=${label('a_selection_type')}>
          ${offered.map((one) =>
            choiceRow({
              id: one,
              group: 'usage_selection_type',
              name: classLabel(`lbl_${one}`),
              isChosen: one === source,
              onChoose: () => chooseSource(openCase, one),
            }),
          )}
        </ul>
        <h2 class="a_locations">${label('a_locations')}</h2>
        <ul class="list">
          ${choiceLink(openCase, {
            id: 'linkToUsageReplenTo',
            name: 'lbl_usage_type_replen_to',
            valueId: 'lbl_usage_type_replen_to_value',
            list: typeReplToPage,
            chosen: choices.selectItems.replenishTo,
            onChoose: (replenishTo) => (choices.selectItems = { ...choices.selectItems, replenishTo }),
          })}
          ${choiceLink(openCase, {
            id: 'linkToUsageShipTo',
            name: 'lbl_usage_type_ship_to',
            valueId: 'lbl_usage_type_ship_to_value',
            list: typeShipToPage,
            chosen: choices.selectItems.shipTo,
            onChoose: (shipTo) => (choices.selectItems = { ...choices.selectItems, shipTo }),
          })}
          ${methodLink(openCase, {
            id: 'linkToUsageReplenMethod',
            valueId: 'lbl_usage_type_replen_method_value',
            list: typeReplenMethodPage,
            chosen: choices.method,
            onChoose: (method) => (choices.method = method),
          })}
        </ul>
      </div>
      <footer class="bottom">
        <button id="btnUsageSelectionNext" class="primary" type="button" ?disabled=${!source}
          @click=${() => tryCatch(() => source && openPicker[source](openCase))}>${label('btnNext')}</button>
      </footer>
    `;
  },
});

export function openSelectionType(openCase: OpenCase, hasKits: boolean): void {
  Object.assign(usageChoices(openCase), { selectItems: nowhere, location: undefined });
  selectionTypePage.open(openCase, { hasKits });
}
