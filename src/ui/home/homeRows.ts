/** The rows of the home menu, in the order of the page. Add a row here for a new page. */
import type { TemplateResult } from 'lit-html';
import { isOnline } from '../../bl/connectivity.ts';
import { account } from '../../bl/session/account.ts';
import { app } from '../../bl/settings/app.ts';
import { casePurge } from '../../bl/sync/casePurge.ts';
import { errorAlert, tryCatch } from '../../core/dialogs.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import { openCaseCalendar } from '../case/caseCalendar.ts';
import { postACase } from '../case/postACase.ts';
import { icons } from '../icons.ts';

/**
 * The home page draws one button for each row. It ignores what `onTap` returns, so each handler
 * must deal with its own errors.
 */
interface HomeRow {
  readonly id: string;
  /** The key of the row's label. */
  readonly name: string;
  readonly icon: TemplateResult;
  /** Called whenever the page is drawn. */
  readonly isGreyed?: () => boolean;
  /**
   * Without `isGreyed`, the button is always enabled.
   */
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

/**
 * Off line, the user stays on the home page and sees the error. Nothing is removed in that case.
 */
function openCaseSync(): void {
  if (!isOnline()) {
    void errorAlert(1085, message('msgErrorNotAvailableOffline'));
    return;
  }
  // The page changes without waiting for the removal, and a failure is only logged.
  casePurge.removeCasesOfCalendar().catch(log);
  pageFramework.goToLeft('#manualSync');
}

/**
 * The setting is read at each tap, so a changed setting counts from the next tap on.
 */
function openInventoryCount(): void {
  const { inventoryScanWarehouse } = app.customerSettings;
  pageFramework.goToLeft(inventoryScanWarehouse ? '#inventoryCountWarehouse' : '#inventoryCount');
}

/**
 * Returns a function that opens a report. Off line, the function shows the error `offLineNumber`, because reports are
 * not stored on the device.
 */
function openReport(offLineNumber: number, choosePage: () => string | Promise<string>) {
  // `openReport` runs once for each row, when the list below is built. The returned function
  // checks the connection at each tap. For example, an off-line tap on `btnOpenPO` ends with error
  // 2084, before `choosePOReport` reads anything.
  return () =>
    tryCatch(async () => {
      if (!isOnline()) throw new NumberedError(offLineNumber, message('msgErrorImagingInOfflineMode'));
      // Must be taken before the `await`. If the user goes to another page while `choosePage` is
      // still working, its answer is dropped and does not pull the user away.
      const isStillHere = pageFramework.thisVisit();
      // `await` also accepts a plain string, such as '#salesReport'.
      const page = await choosePage();
      if (isStillHere()) pageFramework.goToLeft(page);
    });
}

/**
 * Needs the signed-in user, so it runs at the tap and not when the rows are built.
 */
async function choosePOReport(): Promise<string> {
  const isByOrder = await settings.selectManufacturerBusinessIO(currentSession.select().userId);
  return isByOrder ? '#openPOReportByOrder' : '#openPOReport';
}

/**
 * The list is built once, when the module loads. Whatever can change later must therefore be a key
 * or a function, as `name` and `isGreyed` are.
 */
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
  {
    id: 'btnInventoryCount',
    name: 'lbl_inventory_count',
    icon: icons.count,
    onTap: openInventoryCount,
  },
  {
    id: 'btnOpenPO',
    name: 'lbl_open_po_report',
    icon: icons.orders,
    // A function, because `account` may change after the module has loaded. A plain value would
    // keep the state from before the sign-in.
    isGreyed: () => !account.isSalesRep,
    onTap: openReport(2084, choosePOReport),
  },
  {
    id: 'btnSalesReport',
    name: 'lbl_sales_report',
    icon: icons.sales,
    isGreyed: () => !account.isSalesRep,
    onTap: openReport(2086, () => '#salesReport'),
  },
  {
    id: 'btnReleaseNotes',
    name: 'lbl_release_notes',
    icon: icons.info,
    onTap: openReport(2086, () => '#releaseNotes'),
  },
];
