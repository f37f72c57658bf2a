/**
 * The page on which the user requests product systems from the loaner bank. A tap moves a system between the list of
 * available systems and the list of requested systems.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  askForSystem,
  canMoveSystems,
  changeRequest,
  dropSystem,
  isShippingLocked,
  lacksShipping,
  loanerBankSystems,
  readAskedSystems,
} from '../../bl/case/loanerBank.ts';
import type { Named, OpenCase } from '../../bl/case/openCase.ts';
import { noShippingLists, readShippingLists, type ShippingLists } from '../../bl/case/shippingLists.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { emptyRow, tapRow, valueRow } from '../rows.ts';
import { casePage } from './casePage.ts';
import { askForShipping } from './shipmentQuestions.ts';
import { loanerBankPages, shippingRows } from './shippingRows.ts';

interface LoanerBank extends ShippingLists {
  /** The product systems in the request. */
  readonly known: readonly Named[];
}

/** If shipping details are missing, the user must first add them or cancel the request. */
async function back(openCase: OpenCase): Promise<void> {
  if (lacksShipping(openCase)) await askForShipping(openCase);
  else pageFramework.goBack();
}

/** A tap adds the system to the request ("+") or removes it ("−"). */
function systemRow(openCase: OpenCase, { id, name }: Named, sign: '+' | '\u2212'): TemplateResult {
  const row = { id: `loanerBankSystem${id}`, name: html`<span>${name}</span>` };
  const move = sign === '+' ? askForSystem : dropSystem;
  return canMoveSystems(openCase)
    ? tapRow({ ...row, value: sign, onTap: () => move(openCase, id) })
    : valueRow(row);
}

function requestList(
  openCase: OpenCase,
  asked: readonly Named[],
  { addresses, loanerBankMethods }: ShippingLists,
): TemplateResult {
  return html`
    <h2 id="lbl_LB_Product_Systems">${label('lbl_LB_Product_Systems')}</h2>
    <ul id="LBshippingDetails" class="list">
      ${asked.map((system) => systemRow(openCase, system, '\u2212'))}
      ${shippingRows(openCase, {
        values: openCase.record.loanerBankRequest ?? {},
        addresses,
        methods: loanerBankMethods,
        pages: loanerBankPages,
        labels: 'lbl_LB',
        ids: {
          shipTo: 'btnLBshipTo',
          shipVia: 'btnLBshipVia',
          arriveBy: 'LBarriveBy',
          arriveByValue: 'txtArriveBy',
          attention: 'txtAttention',
        },
        isLocked: isShippingLocked(openCase),
        onChange: (values) => changeRequest(openCase, values),
      })}
    </ul>
  `;
}

export const loanerBankPage = casePage<LoanerBank>({
  id: 'caseDetailList_productsSystemsCategory_products_LB',
  record: { known: [], ...noShippingLists },
  backId: 'backBtnCaseDetailList_productsSystemsCategory_products_LB',
  back,
  body(openCase, { known, ...lists }) {
    const { asked, left } = loanerBankSystems(openCase, known);
    return html`<div class="content">
      <h2 id="a_selected_prod_systems_LB">${label('a_selected_prod_systems_LB')}</h2>
      <ul id="ulProductSystemsSelected_LB" class="list">
        ${left.map((system) => systemRow(openCase, system, '+'))}
        ${emptyRow(left)}
      </ul>
      ${openCase.settings.mobileLoanerBankRequests ? requestList(openCase, asked, lists) : nothing}
    </div>`;
  },
  async read(openCase) {
    const [known, lists] = await Promise.all([readAskedSystems(openCase), readShippingLists(openCase)]);
    return { known, ...lists };
  },
});
