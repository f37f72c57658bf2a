/** The page on which the user chooses one of the physician's preference cards for a case. */
import { html, type TemplateResult } from 'lit-html';
import { isNewCase, type Named, noChoice, type OpenCase } from '../../bl/case/openCase.ts';
import { chooseCard, listCards } from '../../bl/case/preferenceCards.ts';
import { underOverlay } from '../../core/background.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { choiceList, choiceRow, tapRow } from '../rows.ts';
import { type CasePage, casePage } from './casePage.ts';

interface Cards {
  readonly cards: readonly Named[];
}

const choose = (openCase: OpenCase, card: Named) =>
  underOverlay(async () => {
    const isStillHere = pageFramework.thisVisit();
    await chooseCard(openCase, card);
    if (isStillHere()) pageFramework.goBack();
  });

export const preferenceNamePage: CasePage<Cards> = casePage<Cards>({
  id: 'caseDetailList_productsSystemsCategory_preferenceName',
  record: { cards: [] },
  backId: 'backBtnCaseDetailList_productsSystemsCategory_preferenceName',
  body: (openCase, { cards }) => html`<div class="content">
    ${choiceList(
      'a_selected_prefer_name',
      'ulPreferenceNameDisplay',
      [noChoice, ...cards].map((card, index) =>
        choiceRow({
          id: `preferenceName${index}`,
          group: 'preferenceName',
          name: card.name || label('lbl_select_hyphen'),
          isChosen: isSameId(card.id, openCase.record.preference.id),
          onChoose: () => choose(openCase, card),
        }),
      ),
    )}
  </div>`,
  async read(openCase) {
    // Remove the old cards at once, because they may belong to another physician.
    preferenceNamePage.change({ cards: [] });
    return { cards: await listCards(openCase) };
  },
});

/** Once the kits are being packed, the user can no longer choose another card. */
function openCards(openCase: OpenCase): void {
  const isOpenToChoice = isNewCase(openCase) || openCase.original.caseStatusID === CASE_STATUS_CODE.NEW;
  if (isOpenToChoice) pageFramework.goToLeft('#caseDetailList_productsSystemsCategory_preferenceName');
  else toastMsg.preferenceMsgDisplayOnCaseStatus();
}

export const preferenceRow = (openCase: OpenCase): TemplateResult =>
  tapRow({
    id: 'liPreferenceNameId',
    name: html`<span>${openCase.record.preference.name || label('lbl_select_hyphen')}</span>`,
    kind: 'next',
    onTap: () => openCards(openCase),
  });
