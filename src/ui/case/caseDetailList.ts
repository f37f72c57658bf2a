/** The page of a case: everything about it in rows, most of which open a page of their own. */
import dayjs from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type CaseSummary, noSummary, readCaseSummary } from '../../bl/case/caseSummary.ts';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { missingForUsage, requestFor, type UsageAnswer } from '../../bl/case/requiredFields.ts';
import type { CaseField } from '../../bl/case/statusRules.ts';
import { i18nDateFormatDisplayOnly } from '../../core/dates.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { classLabel, tapRow, valueRow } from '../rows.ts';
import { type CaseRow, caseRowGroups } from './caseFields.ts';
import { caseNumber, casePage } from './casePage.ts';
import { leaveCase } from './leaveCase.ts';
import { saveOpenCase } from './saveOpenCase.ts';

interface Marks {
  readonly locked: ReadonlySet<CaseField>;
  readonly missing: readonly UsageAnswer[];
}

/** What is due stands in the place of a value that is not there. */
function drawValue(row: CaseRow, openCase: OpenCase, summary: CaseSummary, { missing }: Marks): unknown {
  const { isRequired, usageAnswer } = row;
  const request = typeof isRequired === 'string' ? requestFor(openCase.record, isRequired) : undefined;
  if (request) return html`<span class="due">${request}</span>`;
  if (usageAnswer && missing.includes(usageAnswer)) {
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
    name: isRequired ? html`<span class="required">${text}</span>` : text,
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
  /** A save that takes long uncovers the page; a second one must not begin then. */
  readonly isSaving: boolean;
}

async function save(openCase: OpenCase): Promise<void> {
  caseDetailListPage.change({ isSaving: true });
  await saveOpenCase(openCase);
  caseDetailListPage.change({ isSaving: false });
}

function body(openCase: OpenCase, { summary, isSaving }: CaseDetail): TemplateResult {
  const marks = {
    locked: lockedFields(openCase),
    // A new case has nothing to record usage for.
    missing: openCase.id === 0 ? [] : missingForUsage(openCase),
  };
  return html`
    <div class="caseBar">
      <strong>${caseNumber(openCase)}</strong><span id="dateDetail">${dateLine(openCase)}</span>
    </div>
    <div id="caseDetailListScrollWrapper" class="content">
      ${caseRowGroups.map(
        (rows) => html`<ul class="list">
          ${rows.map((row) =>
            typeof row === 'function' ? row(openCase, summary) : drawRow(row, openCase, summary, marks),
          )}
        </ul>`,
      )}
    </div>
    <footer class="bottom">
      <button id="btnCaseDetailListSaveCaseView" type="button" class=${openCase.isUnsaved ? 'primary' : 'secondary'}
        ?disabled=${isSaving} @click=${() => save(openCase)}>${label('save')}</button>
    </footer>
  `;
}

export const caseDetailListPage = casePage<CaseDetail>({
  id: 'caseDetailList',
  record: { summary: noSummary, isSaving: false },
  title: 'caseIdHeader',
  backId: 'btnCaseDetailListBack',
  backText: 'cancelCustom',
  back: leaveCase,
  body,
  read: async (openCase) => ({ summary: await readCaseSummary(openCase) }),
});
