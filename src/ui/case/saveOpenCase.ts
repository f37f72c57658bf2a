/** Saves the open case, and tells the user whether the server has accepted it. */
import { casesOnTheirWay } from '../../bl/case/casesOnTheirWay.ts';
import { askWhenLeft } from '../../bl/case/deletedCases.ts';
import { downloadCase } from '../../bl/case/downloadCase.ts';
import { nameCase } from '../../bl/case/nameCase.ts';
import { currentCase, hasUnsavedEntries, isNewCase, type OpenCase } from '../../bl/case/openCase.ts';
import { type SaveResult, saveCase } from '../../bl/case/saveCase.ts';
import { validateCase } from '../../bl/case/validateCase.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { noticeOfCase } from '../../bl/unreadNotices.ts';
import { underOverlay } from '../../core/background.ts';
import { packDate } from '../../core/dates.ts';
import { confirmCustomLabels } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { DeletedCase } from '../../synchronization/case/requestCase.ts';
import { withNews } from '../notices.ts';
import { caseListPage } from './caseList.ts';
import { closeCase } from './leaveCase.ts';
import { showStoredCase } from './openCaseDetail.ts';
import { askAboutShipments } from './shipmentQuestions.ts';

const askToExit = () =>
  confirmCustomLabels(7101, message('msgExitCaseDetails'), [
    label('confirmCancelCase'),
    label('denyCancelCase'),
  ]);

const refusedItems: readonly unknown[] = [2200, 2201];

/** If the server refuses used items, opens the cart, which shows what is wrong with them. */
async function validate(openCase: OpenCase): Promise<NumberedError | undefined> {
  const isStillHere = pageFramework.thisVisit();
  try {
    return await validateCase(openCase);
  } catch (error) {
    const isAboutItems = error instanceof NumberedError && refusedItems.includes(error.number);
    if (isAboutItems && isStillHere()) pageFramework.goToLeft('#caseDetailList_usage_list');
    throw error;
  }
}

/**
 * Covers the page while a case is saved, so that the user cannot change the case. After a minute, the user can
 * continue. If the case is stored by then and is still being sent, it is closed. If the case is not stored yet, it
 * stays open, and the user must save it again.
 */
export function whileSaving<T>(
  openCase: OpenCase,
  work: (isAwaited: () => boolean) => Promise<T>,
): Promise<T | undefined> {
  return underOverlay(work, message('msgCancellingRefresh'), () => {
    if (currentCase.get() !== openCase) return undefined;
    if (!isNewCase(openCase) && casesOnTheirWay.has(currentSession.select(), openCase.id)) {
      caseListPage.change({ dayToShow: packDate(openCase.record.surgeryDate, 'day') });
      closeCase('list');
      return message('msgCaseOnItsWay', nameCase(openCase.id));
    }
    // End a kit check of this case that may still be running.
    void casesOnTheirWay.breakOff(openCase.id);
    return hasUnsavedEntries(openCase) ? message('msgNotSavedYet') : undefined;
  });
}

/** Returns undefined if the case was not saved, for example because the checks took too long. */
export function saveAndTell(openCase: OpenCase, isAwaited: () => boolean): Promise<SaveResult | undefined> {
  const tellSuccess = isNewCase(openCase) ? toastMsg.casePosted : toastMsg.caseUpdated;
  return withNews(
    () => nameCase(openCase.id),
    async ({ notify, tellOfWork, isForPresentUser }) => {
      if (!(await askAboutShipments(openCase))) return undefined;
      const obstacle = await validate(openCase);
      // The case may have been closed during the validation.
      if (currentCase.get() !== openCase || !isAwaited()) return undefined;
      const { result, notice, refresh } = await saveCase(openCase, 'post', obstacle);
      refresh?.catch(notify);
      // Update the case list, which still shows the "*" and the former number of the case.
      if (!isAwaited()) void onScreen.caseListOutdated.raise();
      if (notice instanceof DeletedCase) await askWhenLeft(openCase);
      else if (notice) await tellOfWork(noticeOfCase(notice, openCase.id, result));
      if (result === 'sent' && isForPresentUser()) tellSuccess(openCase.id);
      return result;
    },
  );
}

async function save(openCase: OpenCase, isAwaited: () => boolean): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  const formerId = openCase.id;
  const result = await saveAndTell(openCase, isAwaited);
  if (!result || !isStillHere()) return;
  if (result === 'offLine' || result === 'notSent') {
    closeCase('list');
    return;
  }
  // Download the server's values, so that the page shows them instead of the refused changes.
  if (result === 'refused') await downloadCase(openCase.id).catch(log);
  if (!isAwaited()) return;
  const hasNewNumber = openCase.id !== formerId;
  const wantsToExit = !hasNewNumber && (await askToExit());
  // Stop if the user was signed out while the question was open.
  if (!isStillHere()) return;
  if (wantsToExit) closeCase(openCase.openedFrom);
  else await showStoredCase(openCase.id, openCase.openedFrom);
}

export const saveOpenCase = (openCase: OpenCase): Promise<void> =>
  whileSaving(openCase, (isAwaited) => save(openCase, isAwaited));
