/**
 * The rows of the home menu, in their order on the page. A new screen adds its row here: id, name, icon, and what a
 * tap does.
 */
import type { TemplateResult } from 'lit-html';
import { isOnline } from '../../bl/connectivity.ts';
import { casePurge } from '../../bl/sync/casePurge.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { openCaseCalendar } from '../case/caseCalendar.ts';
import { postACase } from '../case/postACase.ts';
import { icons } from '../icons.ts';

interface HomeRow {
  readonly id: string;
  /** Key of its label. */
  readonly name: string;
  readonly icon: TemplateResult;
  readonly onTap: () => void;
}

function openCalendar(): void {
  if (isOnline()) openCaseCalendar();
  else void errorAlert(2086, message('msgErrorImagingInOfflineMode'));
}

function openCaseView(): void {
  casePurge.forgetCasesOfCalendar();
  pageFramework.goToLeft('#caseView');
}

function openCaseSync(): void {
  if (!isOnline()) {
    void errorAlert(1085, message('msgErrorNotAvailableOffline'));
    return;
  }
  casePurge.removeCasesOfCalendar().catch(log);
  pageFramework.goToLeft('#manualSync');
}

export const homeRows: readonly HomeRow[] = [
  {
    id: 'btnCalendarView',
    name: 'lbl_calendar',
    icon: icons.calendar,
    onTap: openCalendar,
  },
  {
    id: 'btnCaseView',
    name: 'lbl_case_view',
    icon: icons.cases,
    onTap: openCaseView,
  },
  {
    id: 'btnPostACase',
    name: 'lbl_post_case',
    icon: icons.add,
    onTap: () => postACase('list'),
  },
  {
    id: 'btnManualSync',
    name: 'lbl_case_sync',
    icon: icons.sync,
    onTap: openCaseSync,
  },
];
