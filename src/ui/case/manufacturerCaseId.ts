/** The popup for the manufacturer's number of a case: the case number itself, or another number. */
import { html } from 'lit-html';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { label } from '../../core/labels.ts';
import { markField, textField } from '../fields.ts';
import { popup } from '../popup.ts';

/** Some branches have their own name for the manufacturer's case number. */
export const manufacturerCaseIdName = ({ settings }: OpenCase): unknown =>
  settings.caseIdName || label('lbl_manuf_case_id');

export async function openManufacturerCaseId(openCase: OpenCase): Promise<void> {
  const { id, record } = openCase;
  const name = manufacturerCaseIdName(openCase);
  const entered = await popup({
    id: 'manufacturerCaseId_open',
    title: name,
    record: {
      usesCaseNumber: false,
      externalId: record.manufacturerCaseId === String(id) ? '' : record.manufacturerCaseId,
    },
    unsaved: ({ externalId }) =>
      externalId && externalId !== record.manufacturerCaseId ? `${name}: ${externalId}` : undefined,
    okId: 'btnManufacturerCaseIdPopupOk',
    cancelId: 'btnManufacturerCaseIdPopupCancel',
    view: ({ usesCaseNumber, externalId }, change) => {
      const choice = (choiceId: string, key: string, isYes: boolean) => html`<label class="row">
        <input id=${choiceId} type="radio"
          ${markField({
            group: 'usesCaseNumber',
            isOn: usesCaseNumber === isYes,
            onTap: () => change({ usesCaseNumber: isYes }),
          })} />
        ${label(key)}
      </label>`;
      return html`
        <p>${label('lbl_Trelvo_Case_Number')}</p>
        ${choice('rb_MCID_Yes', 'lbl_yes', true)} ${choice('rb_MCID_No', 'lbl_no', false)}
        <input id="txt_externalCaseId" type="text" maxlength="50" autocorrect="off" enterkeyhint="done"
          placeholder="${label('msgEnter')} ${name}" aria-label=${name}
          ?disabled=${usesCaseNumber}
          ${textField({ value: externalId, onType: (text) => change({ externalId: text }) })} />
      `;
    },
  });
  if (!entered) return;
  const manufacturerCaseId = entered.usesCaseNumber ? String(id) : entered.externalId;
  if (manufacturerCaseId !== record.manufacturerCaseId) changeCase(openCase, { manufacturerCaseId });
}
