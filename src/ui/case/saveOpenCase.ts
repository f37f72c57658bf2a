/** What the Save button of a case does, and what the user hears of it. */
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

/** The cart shows which items the server refuses. */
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
 * Covers the page while a case is saved, so that nobody changes what is on its way. After a minute its user is led out of a
 * case that is still being sent. One that is not stored by then is not saved, and he stays.
 */
export function whileSaving<T>(
  openCase: OpenCase,
  work: (isAwaited: () => boolean) => Promise<T>,
): Promise<T | undefined> {
  return underOverlay(work, message('msgCancellingRefresh'), () => {
    if (currentCase.get() !== openCase) return undefined;
    if (!isNewCase(openCase) && casesOnTheirWay.has(currentSession.select(), openCase.id)) {
      // A new one may be among those of another day.
      caseListPage.change({ dayToShow: packDate(openCase.record.surgeryDate, 'day') });
      closeCase('list');
      return message('msgCaseOnItsWay', nameCase(openCase.id));
    }
    // The server may still be busy with the question whether its kits are free.
    void casesOnTheirWay.breakOff(openCase.id);
    return hasUnsavedEntries(openCase) ? message('msgNotSavedYet') : undefined;
  });
}

/**
 * Checks, stores and sends the case, and tells the user what came of it. Gives nothing when the case was not saved, as one
 * is not whose checks have taken too long.
 */
export function saveAndTell(openCase: OpenCase, isAwaited: () => boolean): Promise<SaveResult | undefined> {
  const tellSuccess = isNewCase(openCase) ? toastMsg.casePosted : toastMsg.caseUpdated;
  return withNews(
    () => nameCase(openCase.id),
    async ({ notify, tellOfWork, isForPresentUser }) => {
      if (!(await askAboutShipments(openCase))) return undefined;
      const obstacle = await validate(openCase);
      // A silent server has uncovered the page: the user has gone on, and may have signed out.
      if (currentCase.get() !== openCase || !isAwaited()) return undefined;
      const { result, notice, refresh } = await saveCase(openCase, 'post', obstacle);
      refresh?.catch(notify);
      // The list still shows it with its mark, a new one with another number.
      if (!isAwaited()) void onScreen.casesRemoved.raise();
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
  // The user has just learned that the server has other values, and sees them at once.
  if (result === 'refused') await downloadCase(openCase.id).catch(log);
  if (!isAwaited()) return;
  const hasNewNumber = openCase.id !== formerId;
  const wantsToExit = !hasNewNumber && (await askToExit());
  // A sign-out takes the question away, and answers nothing.
  if (!isStillHere()) return;
  if (wantsToExit) closeCase(openCase.openedFrom);
  else await showStoredCase(openCase.id, openCase.openedFrom);
}

export const saveOpenCase = (openCase: OpenCase): Promise<void> =>
  whileSaving(openCase, (isAwaited) => save(openCase, isAwaited));
