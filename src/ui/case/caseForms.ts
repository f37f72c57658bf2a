/**
 * The two PDF buttons of a case. If there are separate forms for each company, the user first chooses the companies.
 */
import './papers.css';
import { html, type TemplateResult } from 'lit-html';
import {
  type CaseForm,
  type FormCompany,
  type FormRequest,
  requestForm,
  selectFormCompanies,
  selectRecipients,
  unableToMake,
} from '../../bl/case/caseForms.ts';
import { currentCase, isNewCase, type OpenCase } from '../../bl/case/openCase.ts';
import { saveCase } from '../../bl/case/saveCase.ts';
import { requireServerCase, unsavedCaseError } from '../../bl/case/serverCase.ts';
import { validateCase } from '../../bl/case/validateCase.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { signedIn } from '../../bl/session/signedIn.ts';
import { noticeOfCase } from '../../bl/unreadNotices.ts';
import { cover } from '../../core/background.ts';
import { confirm, tryCatch } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import type { Recipient } from '../../database/lists/businessSettings.ts';
import { makePDF } from '../../platform/pdfFiles.ts';
import { markField } from '../fields.ts';
import { popup } from '../popup.ts';
import { whileSaving } from './saveOpenCase.ts';

interface FormChoice {
  readonly isStandard: boolean;
  readonly companyIds: readonly number[];
  /** The people who can receive the form by e-mail. */
  readonly recipients: readonly Recipient[];
  readonly emailIds: readonly number[];
  /** If false, all recipients are selected when the list of recipients opens. */
  readonly hasChosenEmails: boolean;
}

const withOrWithout = (ids: readonly number[], id: number) =>
  ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id];

const checkRow = (id: string, text: string, isOn: boolean, onTap: () => unknown) =>
  html`<label class="row">
    <input id=${id} type="checkbox" ${markField({ isOn, onTap })} /><span>${text}</span>
  </label>`;

/** Returns undefined if the user cancels. */
async function chooseEmails({ recipients, emailIds, hasChosenEmails }: FormChoice) {
  if (recipients.length === 0) {
    toastMsg.showMsg(label('lbl_no_emails_available'));
    return undefined;
  }
  const all = recipients.map(({ emailId }) => emailId);
  const companies = [...new Set(recipients.map(({ companyName }) => companyName))];
  const chosen = await popup({
    id: 'multipleEmailSelect',
    title: label('lbl_select_email_address'),
    record: { ids: emailIds.length > 0 || hasChosenEmails ? emailIds : all },
    okId: 'btnEmailDone',
    okText: 'lbl_done',
    cancelId: 'btnEmailCancel',
    cancelText: 'msg.cancel',
    view: ({ ids }, change) => html`
      <menu>
        <button id="btnSelectAll" type="button" @click=${() => change({ ids: all })}>${label('lbl_select_all')}</button>
        <button id="btnClearAll" type="button" @click=${() => change({ ids: [] })}>${label('lbl_clear_all')}</button>
      </menu>
      ${companies.map(
        (company) => html`<fieldset>
          <legend>${company}</legend>
          ${recipients
            .filter(({ companyName }) => companyName === company)
            .map(({ emailId, emailIdValue }) =>
              checkRow(`email${emailId}`, emailIdValue, ids.includes(emailId), () =>
                change({ ids: withOrWithout(ids, emailId) }),
              ),
            )}
        </fieldset>`,
      )}
    `,
  });
  return chosen?.ids;
}

type Change = (values: Partial<FormChoice>) => void;

function choiceView(
  openCase: OpenCase,
  companies: readonly FormCompany[],
  form: CaseForm,
  choice: FormChoice,
  change: Change,
): TemplateResult {
  const { isStandard, companyIds, recipients, emailIds } = choice;
  const name = label(`lbl_${form}`);
  const all = companies.map(({ id }) => id);

  /** Changes which form is requested, and reads who can receive this form. */
  const choose = async (isNowStandard: boolean, ids: readonly number[]) => {
    const chosen = {
      isStandard: isNowStandard,
      companyIds: ids,
      recipients: [],
      emailIds: [],
      hasChosenEmails: false,
    };
    change(chosen);
    const offered = await selectRecipients(openCase, isNowStandard ? 'Standard' : ids);
    change({ recipients: offered, emailIds: isNowStandard ? offered.map(({ emailId }) => emailId) : [] });
  };
  const chooseCompanies = (ids: readonly number[]) =>
    tryCatch(() =>
      choose(
        false,
        all.filter((id) => ids.includes(id)),
      ),
    );
  const openEmails = async () => {
    const ids = await chooseEmails(choice);
    if (ids) change({ emailIds: ids, hasChosenEmails: true });
  };

  const scope = (id: string, text: string, isOn: boolean, onTap: () => unknown) =>
    html`<label class="row">
      <input id=${id} type="radio" ${markField({ group: 'formScope', isOn, onTap })} />
      ${name} \u2013 ${text}
    </label>`;
  const addresses = recipients
    .filter(({ emailId }) => emailIds.includes(emailId))
    .map(({ emailIdValue }) => emailIdValue)
    .sort()
    .map((address, position) => (position > 0 ? html`,<wbr />${address}` : address));
  return html`
    ${scope('formStandard', label('lbl_SalesOrderFormStandard'), isStandard, () => tryCatch(() => choose(true, [])))}
    ${scope('formCompanies', label('lbl_SalesOrderFormCompanies'), !isStandard, () => isStandard && chooseCompanies([]))}
    <fieldset ?disabled=${isStandard}>
      ${checkRow('formAllCompanies', label('lbl_SelectUnSelectAll'), companyIds.length === all.length, () =>
        chooseCompanies(companyIds.includes(all[0] ?? 0) ? [] : all),
      )}
      ${companies.map(({ id, companyName }) =>
        checkRow(`formCompany${id}`, companyName, companyIds.includes(id), () =>
          chooseCompanies(withOrWithout(companyIds, id)),
        ),
      )}
    </fieldset>
    <p class="emails">
      <span id="lbl_branch_contact_email">${label('lbl_branch_contact_email')}</span>
      <button id="branchContactEmails" type="button" aria-describedby="lbl_branch_contact_email"
        ?disabled=${isStandard || companyIds.length === 0} @click=${() => tryCatch(openEmails)}
        >${addresses.length > 0 ? addresses : label('lbl_select_email_address')}</button>
    </p>
  `;
}

async function chooseForm(
  openCase: OpenCase,
  companies: readonly FormCompany[],
  form: CaseForm,
): Promise<FormRequest | undefined> {
  const choice = await popup<FormChoice>({
    id: 'addCompany_open',
    title: `${label(`lbl_${form}`)} ${label('lbl_settings_options')}`,
    record: { isStandard: false, companyIds: [], recipients: [], emailIds: [], hasChosenEmails: false },
    okId: 'btnNextPDF',
    okText: 'btnNextPDF',
    cancelId: 'btnCancelPDF',
    cancelText: 'btnCancelPDF',
    isReady: ({ isStandard, companyIds }) => isStandard || companyIds.length > 0,
    view: (record, change) => choiceView(openCase, companies, form, record, change),
  });
  if (!choice?.isStandard) return choice;
  // Read the recipients again, because the user may have tapped Next before the list was loaded.
  const everybody = await selectRecipients(openCase, 'Standard');
  return { companyIds: [], emailIds: everybody.map(({ emailId }) => emailId) };
}

/** Returns true if the server has accepted the case. */
async function saveFirst(openCase: OpenCase, isAwaited: () => boolean): Promise<boolean> {
  const obstacle = await validateCase(openCase);
  // The case may have been closed during the validation.
  if (currentCase.get() !== openCase || !isAwaited()) return false;
  const { result, notice } = await saveCase(openCase, 'post', obstacle);
  if (notice) await onScreen.notice.raise(noticeOfCase(notice, openCase.id, result));
  return result === 'sent';
}

async function openForm(openCase: OpenCase, form: CaseForm): Promise<void> {
  if (openCase.isUnsaved) throw unsavedCaseError();
  requireServerCase(openCase);
  const companies = await selectFormCompanies(openCase);
  const request = companies ? await chooseForm(openCase, companies, form) : { companyIds: [], emailIds: [] };
  if (!request) return;
  // Offer to save the case, because it may have changed while the user chose the form.
  const isToBeSaved = openCase.isUnsaved && (await confirm(2032, message('msgSaveChanges')));
  const { credentials } = signedIn;
  if (isToBeSaved && !(await whileSaving(openCase, (isAwaited) => saveFirst(openCase, isAwaited)))) return;
  const uncover = cover();
  try {
    const { name, content } = await requestForm(openCase, form, request);
    uncover();
    // Do not show the form if another user has signed in meanwhile.
    if (signedIn.credentials !== credentials) return;
    await failingWith(unableToMake, () => makePDF(name, content));
  } finally {
    uncover();
  }
}

const button = (openCase: OpenCase, form: CaseForm, id: string, letters: string) =>
  html`<button id=${id} class="icon ${form}" type="button" aria-label="PDF ${letters} ${label(`lbl_${form}`)}"
    title=${label(`lbl_${form}`)} ?disabled=${isNewCase(openCase)}
    @click=${() => tryCatch(() => openForm(openCase, form))}><small>PDF</small> ${letters}</button>`;

/** The buttons are disabled for a new case, because the server has no forms for it. */
export const formButtons = (openCase: OpenCase): TemplateResult => html`
  ${button(openCase, 'SurgeryEntryForm', 'btnPDFSurgeryEntryForm', 'SEF')}
  ${button(openCase, 'SalesOrderForm', 'btnPDFSalesOrderForm', 'SOF')}
`;
