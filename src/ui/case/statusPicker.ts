/** The pages on which the user chooses the status of a case, and the reason if the case is cancelled. */
import { html } from 'lit-html';
import { awaitedKits } from '../../bl/case/assignedKits.ts';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { offeredStatuses } from '../../bl/case/statusRules.ts';
import { type Choice, pickLists } from '../../bl/lists/pickLists.ts';
import { alert, confirmCustomLabels } from '../../core/dialogs.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { usage } from '../../database/usage/usage.ts';
import { choiceList, choiceRow, emptyRow } from '../rows.ts';
import { casePage } from './casePage.ts';

const askToCancel = () =>
  confirmCustomLabels(2040, `${message('msgConfirmCancelCase')}\n${message('msgCaseWillBeLocked')}`, [
    label('confirmCancelCase'),
    label('denyCancelCase'),
  ]);

const backToCase = () => pageFramework.goToRight('#caseDetailList');

async function chooseStatus(openCase: OpenCase, status: Choice): Promise<void> {
  const caseStatusID = Number(status.id);
  if (caseStatusID === openCase.record.caseStatusID) return;
  if (caseStatusID === CASE_STATUS_CODE.CANCELLED) {
    // The status changes only when the user has chosen a reason on the next page.
    if (await askToCancel()) pageFramework.goToLeft('#caseDetailList_cancelCaseCodes');
    return;
  }
  const awaited = caseStatusID === CASE_STATUS_CODE.RECONCILED ? await awaitedKits(openCase) : [];
  if (awaited.length > 0) {
    await alert(message('msgKitsAwaited', status.name, awaited.join('\n')));
    return;
  }
  changeCase(openCase, { caseStatusID });
  backToCase();
}

export const caseStatusPage = casePage({
  id: 'caseDetailList_status',
  record: { hasUsage: false },
  backId: 'btnCaseDetailListStatusBack',
  body(openCase, { hasUsage }) {
    const offered = offeredStatuses(openCase, hasUsage);
    return html`<div class="content">
      ${choiceList(
        'lbl_status',
        'ulCaseDetailListStatus',
        pickLists.caseStatusCodes
          .filter(({ id }) => offered.includes(Number(id)))
          .map((status) =>
            choiceRow({
              id: `caseStatus${status.id}`,
              group: 'caseStatus',
              name: status.name,
              isChosen: Number(status.id) === openCase.record.caseStatusID,
              onChoose: () => chooseStatus(openCase, status),
            }),
          ),
      )}
    </div>`;
  },
  read: async ({ userId, id }) => ({ hasUsage: id !== 0 && (await usage.count(userId, id)) !== null }),
});

export const cancelCaseCodesPage = casePage({
  id: 'caseDetailList_cancelCaseCodes',
  record: {},
  backId: 'btnCaseDetailListCancelCaseCodesBack',
  back: backToCase,
  body: (openCase) => html`<div class="content">
    <ul id="ulCaseDetailListCancelCaseCodes" class="list" role="radiogroup">
      ${pickLists.caseCancelCodes.map((reason) =>
        choiceRow({
          id: `cancelCaseCode${reason.id}`,
          group: 'cancelCaseCode',
          name: reason.name,
          isChosen: isSameId(reason.id, openCase.record.caseCanceledCode),
          onChoose() {
            changeCase(openCase, {
              caseStatusID: CASE_STATUS_CODE.CANCELLED,
              caseCanceledCode: reason.id,
            });
            backToCase();
          },
        }),
      )}
      ${emptyRow(pickLists.caseCancelCodes)}
    </ul>
  </div>`,
});
