/** The case page. It shows the case in rows, and most rows open another page. */
import dayjs from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type CaseSummary, noSummary, readCaseSummary } from '../../bl/case/caseSummary.ts';
import { canCheckKits } from '../../bl/case/kitAvailability.ts';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import { isNewCase, type OpenCase } from '../../bl/case/openCase.ts';
import { dueRequest, missingForUsage, type UsageAnswer } from '../../bl/case/requiredFields.ts';
import type { CaseField } from '../../bl/case/statusRules.ts';
import { i18nDateFormatDisplayOnly } from '../../core/dates.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { icons } from '../icons.ts';
import { classLabel, tapRow, valueRow } from '../rows.ts';
import { checkAvailability } from './availability.ts';
import { type CaseRow, caseRowGroups } from './caseFields.ts';
import { formButtons } from './caseForms.ts';
import { caseNumber, casePage } from './casePage.ts';
import { copyCase } from './copyCase.ts';
import { leaveCase } from './leaveCase.ts';
import { openSaveMenu } from './saveNewCase.ts';
import { saveOpenCase } from './saveOpenCase.ts';

interface Marks {
  readonly locked: ReadonlySet<CaseField>;
  readonly missing: readonly UsageAnswer[];
  readonly isAskedFor: boolean;
}

/** Returns the request for a missing value, such as "Please select Hospital.", or undefined if no value is missing. */
const requestOf = ({ isRequired }: CaseRow, openCase: OpenCase) =>
  typeof isRequired === 'string' ? dueRequest(openCase, isRequired) : undefined;

function drawValue(row: CaseRow, openCase: OpenCase, summary: CaseSummary, marks: Marks): unknown {
  const { usageAnswer } = row;
  const request = requestOf(row, openCase);
  if (request && marks.isAskedFor) return html`<span class="due">${request}</span>`;
  if (usageAnswer && marks.missing.includes(usageAnswer)) {
    return html`<span class="dueForUsage">${label('lbl_Required_Usage')}</span>`;
  }
  return row.value(openCase, summary);
}

function drawRow(row: CaseRow, openCase: OpenCase, summary: CaseSummary, marks: Marks) {
  const { id, name, valueId, isRequired, isShown, field, opens } = row;
  if (isShown && !isShown(openCase, summary)) return nothing;
  const text = typeof name === 'string' ? classLabel(name) : html`<span>${name(openCase)}</span>`;
  const parts = {
    id,
    name: isRequired
      ? html`<span class=${requestOf(row, openCase) ? 'required missing' : 'required'}>${text}</span>`
      : text,
    value: drawValue(row, openCase, summary, marks),
    ...(valueId && { valueId }),
  };
  if (!opens || (field && marks.locked.has(field))) return valueRow(parts);
  const onTap = typeof opens === 'string' ? () => pageFramework.goToLeft(opens) : () => opens(openCase);
  return tapRow({ ...parts, kind: 'next', onTap });
}

function dateLine({ record }: OpenCase): string {
  return dayjs(record.surgeryDate || undefined).format(`ddd, ${i18nDateFormatDisplayOnly()}`);
}

interface CaseDetail {
  readonly summary: CaseSummary;
  /** True during a save. Disables the buttons, because the Enter key still works under the overlay. */
  readonly isSaving: boolean;
  /** True after the user has tried to save the case. The rows then show requests for missing values. */
  readonly isAskedFor: boolean;
}

async function saving(openCase: OpenCase, save: (openCase: OpenCase) => Promise<void>): Promise<void> {
  caseDetailListPage.change({ isSaving: true, isAskedFor: true });
  document.querySelector('#caseDetailList .due')?.scrollIntoView({ block: 'center' });
  await tryCatch(() => save(openCase));
  caseDetailListPage.change({ isSaving: false });
}

function saveButton(openCase: OpenCase, isSaving: boolean): TemplateResult {
  const [id, save] = isNewCase(openCase)
    ? ['btnCaseDetailListSavePostACase', openSaveMenu]
    : ['btnCaseDetailListSaveCaseView', saveOpenCase];
  return html`<button id=${id} type="button" class=${openCase.isUnsaved ? 'primary' : 'secondary'}
    ?disabled=${isSaving} @click=${() => saving(openCase, save)}>${label('save')}</button>`;
}

function availabilityButton(openCase: OpenCase, { summary, isSaving }: CaseDetail) {
  if (!summary.isOnline || !canCheckKits(openCase)) return nothing;
  return html`<button id="btnAvailability" type="button" class="secondary" ?disabled=${isSaving}
    @click=${() => saving(openCase, checkAvailability)}>Availability</button>`;
}

function body(openCase: OpenCase, record: CaseDetail): TemplateResult {
  const { summary, isSaving, isAskedFor } = record;
  const marks = {
    locked: lockedFields(openCase),
    // Do not ask for the values that usage requires in a new case, because usage cannot be entered there yet.
    missing: isNewCase(openCase) ? [] : missingForUsage(openCase),
    isAskedFor,
  };
  return html`
    <div class="caseBar">
      <strong>${caseNumber(openCase)}</strong><span id="dateDetail">${dateLine(openCase)}</span>
      ${availabilityButton(openCase, record)}
    </div>
    <div id="caseDetailListScrollWrapper" class="content">
      ${caseRowGroups.map((group) => {
        const rows = group
          .map((row) =>
            typeof row === 'function' ? row(openCase, summary) : drawRow(row, openCase, summary, marks),
          )
          .filter((row) => row !== nothing);
        return rows.length > 0 ? html`<ul class="list">${rows}</ul>` : nothing;
      })}
    </div>
    <footer class="bottom">
      <button id="btnCopyCase" type="button" class="icon" aria-label="Copy" ?disabled=${isSaving || isNewCase(openCase)}
        @click=${() => tryCatch(() => copyCase(openCase))}>${icons.copy}</button>
      ${formButtons(openCase)}
      ${saveButton(openCase, isSaving)}
    </footer>
  `;
}

export const caseDetailListPage = casePage<CaseDetail>({
  id: 'caseDetailList',
  record: { summary: noSummary, isSaving: false, isAskedFor: false },
  title: 'caseIdHeader',
  backId: 'btnCaseDetailListBack',
  backText: 'cancelCustom',
  back: leaveCase,
  body,
  read: async (openCase) => ({ summary: await readCaseSummary(openCase) }),
});
