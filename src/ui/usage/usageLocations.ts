/** The page on which the user chooses the addresses for all items that will be scanned next. */
import { html } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { completeAddItems, usageChoices } from '../../bl/usage/usageChoices.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { casePage } from '../case/casePage.ts';
import {
  choiceLink,
  inventoryLocationPage,
  methodLink,
  replShipMethodsPage,
  shipToLocationPage,
} from './choicePages.ts';
import { scanPage } from './scanPage.ts';

function next(openCase: OpenCase): void {
  const { replenishTo, shipTo } = usageChoices(openCase).addItems;
  if (!replenishTo.name || !shipTo.name) throw new NumberedError(1057, message('msgSelectLocations'));
  scanPage.change({ scansTags: false });
  pageFramework.goToLeft('#caseDetailList_usage_addItems');
}

export const usageLocationsPage = casePage({
  id: 'caseDetailList_usage_locations',
  record: {},
  backId: 'backBtnCaseDetailList_usage_locations',
  body(openCase) {
    const choices = usageChoices(openCase);
    return html`
      <div class="content">
        <h2 class="a_usage_locations">${label('a_usage_locations')}</h2>
        <ul class="list">
          ${choiceLink(openCase, {
            id: 'lnkUsageInventoryLocation',
            name: 'lbl_inventory_loc',
            valueId: 'lblInventoryLocation',
            list: inventoryLocationPage,
            chosen: choices.addItems.replenishTo,
            onChoose: (replenishTo) => (choices.addItems = { ...choices.addItems, replenishTo }),
          })}
          ${choiceLink(openCase, {
            id: 'lnkUsageShipToLocation',
            name: 'lbl_ship_to_loc',
            valueId: 'lblshipToLocation',
            list: shipToLocationPage,
            chosen: choices.addItems.shipTo,
            onChoose: (shipTo) => (choices.addItems = { ...choices.addItems, shipTo }),
          })}
          ${methodLink(openCase, {
            id: 'btnCaseDetailListUsageReplShipMethod',
            valueId: 'lblUsageLocationsReplShipMethod',
            list: replShipMethodsPage,
            chosen: choices.method,
            onChoose: (method) => (choices.method = method),
          })}
        </ul>
      </div>
      <footer class="bottom">
        <button id="btnAddItems" class="primary" type="button" @click=${() => tryCatch(() => next(openCase))}
          >${label('btnAddItems')}</button>
      </footer>
    `;
  },
  async read(openCase) {
    await completeAddItems(openCase);
    return {};
  },
});
