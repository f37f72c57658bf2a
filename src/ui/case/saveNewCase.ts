/** Saves a new case. The user first chooses what to open afterwards: another new case, or the case list. */
import { html, render } from 'lit-html';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { packDate } from '../../core/dates.ts';
import { showDialog } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { caseListPage } from './caseList.ts';
import { closeCase } from './leaveCase.ts';
import { postACase } from './postACase.ts';
import { saveAndTell, whileSaving } from './saveOpenCase.ts';

/** If the user begins another case afterwards, the new case gets the same hospital, physician and procedure. */
export async function postCase(
  openCase: OpenCase,
  next: 'other' | 'list',
  isAwaited: () => boolean,
): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  const result = await saveAndTell(openCase, isAwaited);
  if (!result || !isStillHere()) return;
  if (next === 'other' && result === 'sent') {
    postACase(openCase.openedFrom, { like: openCase, isCopy: false });
  } else {
    caseListPage.change({ dayToShow: packDate(openCase.record.surgeryDate, 'day') });
    // The calendar does not contain unsent cases, so open the case list for an unsent case.
    closeCase(result === 'sent' ? openCase.openedFrom : 'list');
  }
}

export async function openSaveMenu(openCase: OpenCase): Promise<void> {
  const dialog = document.createElement('dialog');
  dialog.id = 'caseDetailList_save';
  dialog.setAttribute('aria-label', label('save'));
  const choice = (id: string, value: string, kind = '') =>
    html`<button id=${id} class=${kind} value=${value}>${label(id)}</button>`;
  render(
    html`<form method="dialog">
      <menu class="choices">
        ${choice('btnCaseDetailListSaveAndViewCases', 'list', 'primary')}
        ${choice('btnCaseDetailListSaveAndPostOther', 'other')}
        ${choice('btnCaseDetailListCancel', '')}
      </menu>
    </form>`,
    dialog,
  );
  const next = await showDialog(dialog);
  if (next !== 'list' && next !== 'other') return;
  await whileSaving(openCase, (isAwaited) => postCase(openCase, next, isAwaited));
}
