/**
 * After a tap on "Get Price Updates", the user may have to answer questions about the case, and to choose a contract.
 */
import { html, type TemplateResult } from 'lit-html';
import { currentCase, type OpenCase } from '../../bl/case/openCase.ts';
import { caseAmount } from '../../bl/pricing/caseAmount.ts';
import {
  hasQuestions,
  priceUpdateRequest,
  readContracts,
  readQuestions,
} from '../../bl/pricing/contractPrices.ts';
import type { PriceRow } from '../../bl/pricing/priceLookup.ts';
import { underOverlay } from '../../core/background.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { Contract, PricingType } from '../../synchronization/pricing/priceRequests.ts';
import { markField } from '../fields.ts';
import { popup } from '../popup.ts';

const radio = (group: string, id: string, text: unknown, isOn: boolean, onTap: () => void): TemplateResult =>
  html`<label class="row"><input id=${id} type="radio" ${markField({ group, isOn, onTap })} />
    <span>${text}</span></label>`;

/** `yes` contains the earlier answers, because the user can return to the questions. */
const askTypes = (questions: readonly string[], yes: readonly boolean[]) =>
  popup<{ yes: readonly boolean[] }>({
    id: 'getPriceUpdate_open',
    title: label('lbl_getPriceUpdateOpenHeader'),
    record: { yes },
    okId: 'btnGetPriceUpdatePopupNext',
    okText: 'lbl_continue',
    cancelId: 'btnGetPriceUpdatePopupCancel',
    view: (record, change) => {
      const answer = (place: number, isYes: boolean) => () => change({ yes: record.yes.with(place, isYes) });
      return html`<div id="casePricingTypeList">
        ${questions.map(
          (question, place) => html`<fieldset>
            <legend>${question}</legend>
            ${radio(`type${place}`, `type${place}Yes`, label('lbl_yes'), record.yes[place] === true, answer(place, true))}
            ${radio(`type${place}`, `type${place}No`, label('lbl_no'), !record.yes[place], answer(place, false))}
          </fieldset>`,
        )}
      </div>`;
    },
  });

const askContract = (openCase: OpenCase, contracts: readonly Contract[]) =>
  popup<{ chosen: Contract | undefined }>({
    id: 'getPriceUpdateMultipleContract_open',
    title: label('lbl_select_contract'),
    record: { chosen: contracts[0] },
    okId: 'btnGetPriceUpdateMultipleContractPopupNext',
    okText: 'lbl_continue',
    cancelId: 'btnGetPriceUpdateMultipleContractPopupCancel',
    view: ({ chosen }, change) => html`
      <p>${message('lbl_contract_company', contracts[0]?.businessUnitName || label('lbl_no_company_returned'))}</p>
      <div id="multipleContractList">
        ${contracts.map((contract) =>
          radio(
            'contract',
            `contract${contract.contractId}`,
            `${caseAmount(openCase, Number(contract.constructPrice))} - ${contract.contractName}`,
            contract === chosen,
            () => change({ chosen: contract }),
          ),
        )}
      </div>
    `,
  });

/** Returns undefined if there are no new prices, or if the user cancels or leaves the page. */
export async function getPriceUpdates(
  openCase: OpenCase,
  rows: readonly PriceRow[],
): Promise<PriceRow[] | undefined> {
  const isStillHere = pageFramework.thisVisit();
  const isAwaited = () => isStillHere() && currentCase.get() === openCase;
  const request = (type: PricingType, contract?: Contract) =>
    underOverlay(() => priceUpdateRequest(openCase, { rows, type, contract, isAwaited }));

  const questions = await underOverlay(() => readQuestions(openCase));
  if (!questions?.length || !isAwaited()) return undefined;
  if (!hasQuestions(openCase, rows)) return request({ isRevisionEnabled: 0, isCapEnabled: 0 });

  let yes: readonly boolean[] = questions.map(() => false);
  while (isAwaited()) {
    const answers = await askTypes(questions, yes);
    if (!answers) return undefined;
    yes = answers.yes;
    const type: PricingType = { isRevisionEnabled: yes[0] ? 1 : 0, isCapEnabled: yes[1] ? 1 : 0 };
    const offer = await underOverlay(async () => ({ contracts: await readContracts(openCase, type) }));
    if (!offer || !isAwaited()) return undefined;
    const { contracts } = offer;
    // Do not ask if there is only one contract, because the server uses this contract anyway.
    if (!contracts || contracts.length === 1) return request(type);
    const choice = await askContract(openCase, contracts);
    if (choice) return request(type, choice.chosen);
  }
  return undefined;
}
