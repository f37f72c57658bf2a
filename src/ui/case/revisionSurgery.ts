/**
 * The pages on which the user enters whether a case revises an earlier surgery and, if so, whose product is revised.
 */
import { html } from 'lit-html';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { manufRevised } from '../../bl/lists/manufRevised.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import type { RevisedChoice } from '../../database/lists/manufRevisedChoises.ts';
import { choiceList, choiceRow } from '../rows.ts';
import { casePage } from './casePage.ts';

function answerYes(openCase: OpenCase): void {
  if (openCase.record.isRevisionSurgery !== true) changeCase(openCase, { isRevisionSurgery: true });
  pageFramework.goToLeft('#caseDetailList_manufRevised');
}

function answerNo(openCase: OpenCase): void {
  if (openCase.record.isRevisionSurgery !== false) {
    changeCase(openCase, { isRevisionSurgery: false, manufRevised: { id: null, name: '' } });
  }
  pageFramework.goToRight('#caseDetailList');
}

const answers = [
  { id: 'isRevisionSurgeryYes', name: 'lbl_yes', isRevision: true, onChoose: answerYes },
  { id: 'isRevisionSurgeryNo', name: 'lbl_no', isRevision: false, onChoose: answerNo },
];

export const revisionSurgeryPage = casePage({
  id: 'caseDetailList_revisionSurgery',
  record: {},
  backId: 'btnRevisionSurgeryBack',
  body: (openCase) => html`<div class="content">
    ${choiceList(
      'lbl_revision_surgery',
      'ulRevisionSurgery',
      answers.map(({ id, name, isRevision, onChoose }) =>
        choiceRow({
          id,
          group: 'isRevisionSurgery',
          name: label(name),
          isChosen: openCase.record.isRevisionSurgery === isRevision,
          onChoose: () => onChoose(openCase),
        }),
      ),
    )}
  </div>`,
});

/** True if this answer is chosen. The id 0 in a case stands for the default answer. */
function isChosen({ id, isDefault }: RevisedChoice, { record }: OpenCase): boolean {
  const held = record.manufRevised.id;
  if (held === null) return false;
  return Number(held) === 0 ? isDefault === 1 : Number(held) === id;
}

function warn({ settings }: OpenCase): void {
  const { showWarningMessage, warningMessageText } = settings;
  if (!showWarningMessage || isNullOrEmpty(warningMessageText)) return;
  if (warningMessageText === 'msg.submit_prod_complaint') {
    void errorAlert(2010, message('msgRequiredSubmitComplaint'));
  } else {
    void errorAlert(2011, String(warningMessageText ?? ''));
  }
}

function choose(openCase: OpenCase, { id, name }: RevisedChoice): void {
  if (!isSameId(openCase.record.manufRevised.id, id)) {
    changeCase(openCase, { manufRevised: { id, name: name ?? '' } });
  }
  warn(openCase);
  pageFramework.goBack();
}

export const manufRevisedPage = casePage({
  id: 'caseDetailList_manufRevised',
  record: { choices: [] as readonly RevisedChoice[] },
  backId: 'btnManufRevisedBack',
  back({ record }) {
    const isOpenQuestion = record.manufRevised.id === null && manufRevisedPage.record.choices.length > 0;
    if (isOpenQuestion) throw new NumberedError(2020, message('msgChooseOptionToContinue'));
    pageFramework.goBack();
  },
  body: (openCase, { choices }) => html`<div class="content">
    ${choiceList(
      'lbl_manuf_revised_title',
      'ulManufRevised',
      choices.map((choice) =>
        choiceRow({
          id: `manufRevised${choice.id}`,
          group: 'manufRevised',
          name: choice.name,
          isChosen: isChosen(choice, openCase),
          onChoose: () => choose(openCase, choice),
        }),
      ),
    )}
  </div>`,
  read: async () => ({ choices: (await manufRevised.getAll()).filter(({ active }) => active === 1) }),
});
