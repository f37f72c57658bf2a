/** What the Save button of a case does, and what the user hears of it. */
import { askWhenLeft } from '../../bl/case/deletedCases.ts';
import { downloadCase } from '../../bl/case/downloadCase.ts';
import { nameCase } from '../../bl/case/nameCase.ts';
import { currentCase, hasUnsavedEntries, isNewCase, type OpenCase } from '../../bl/case/openCase.ts';
import { renewOpenCase } from '../../bl/case/renewOpenCase.ts';
import { type SaveResult, saveCase } from '../../bl/case/saveCase.ts';
import { validateCase } from '../../bl/case/validateCase.ts';
import { noticeOfCase } from '../../bl/unreadNotices.ts';
import { afterAwake } from '../../core/awakeTime.ts';
import { patienceAfter, underOverlay } from '../../core/background.ts';
import { confirmCustomLabels, isDialogOpen } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { DeletedCase } from '../../synchronization/case/requestCase.ts';
import { settleText } from '../fields.ts';
import { withNews } from '../notices.ts';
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

/** Of each case the save that was stored last, and sends all that is unsent by then: it takes its toast away. */
const lastSaves = new WeakMap<OpenCase, () => void>();

/**
 * Checks, stores and sends the case, and tells the user what came of it. Gives nothing when he has gone on: a case that he
 * has left is not saved, and what he has entered during a slow save is still to be. `goOn` is called as soon as the case is
 * stored; he is not led anywhere either by what ends late.
 */
export function saveAndTell(openCase: OpenCase, goOn: () => void): Promise<SaveResult | undefined> {
  const isNew = isNewCase(openCase);
  const tellSuccess = isNew ? toastMsg.casePosted : toastMsg.caseUpdated;
  const isStillHere = pageFramework.thisVisit();
  let isAwaited = true;
  let isFollowed = () => false;
  let removeToast = () => {};
  const tellStored = () => {
    goOn();
    lastSaves.get(openCase)?.();
    removeToast = toastMsg.showWhile(message('msgCaseStored', nameCase(isNew ? 0 : openCase.id)));
    lastSaves.set(openCase, removeToast);
    isFollowed = () => lastSaves.get(openCase) !== removeToast;
    afterAwake(patienceAfter, () => {
      isAwaited = false;
    });
  };
  return withNews(
    () => nameCase(openCase.id),
    async ({ notify, tellOfWork, isForPresentUser }) => {
      if (!(await askAboutShipments(openCase))) return undefined;
      const obstacle = await validate(openCase);
      // A silent server has uncovered the page: the user has left the case, and may have signed out.
      if (currentCase.get() !== openCase) return undefined;
      const { result, notice, refresh } = await saveCase(openCase, 'post', obstacle, tellStored);
      removeToast();
      refresh?.catch(notify);
      if (isFollowed() && (result === 'notSent' || !notice)) return undefined;
      if (notice instanceof DeletedCase) await askWhenLeft(openCase);
      else if (notice) await tellOfWork(noticeOfCase(notice, openCase.id, result));
      if (result === 'sent' && isForPresentUser()) tellSuccess(openCase.id);
      if (isStillHere()) settleText();
      if (isFollowed() || hasUnsavedEntries(openCase) || isDialogOpen()) return undefined;
      if (isAwaited) return result;
      if (isStillHere()) await renewOpenCase(openCase);
      return undefined;
    },
  );
}

async function save(openCase: OpenCase, goOn: () => void): Promise<void> {
  const isStillHere = pageFramework.thisVisit();
  const formerId = openCase.id;
  const result = await saveAndTell(openCase, goOn);
  if (!result || !isStillHere()) return;
  if (result === 'offLine' || result === 'notSent') {
    closeCase('list');
    return;
  }
  // The user has just learned that the server has other values, and sees them at once.
  if (result === 'refused') await downloadCase(openCase.id).catch(log);
  const hasNewNumber = openCase.id !== formerId;
  const wantsToExit = !hasNewNumber && (await askToExit());
  // A sign-out takes the question away, and answers nothing.
  if (!isStillHere()) return;
  if (wantsToExit) closeCase(openCase.openedFrom);
  else await showStoredCase(openCase.id, openCase.openedFrom);
}

/** Resolves when the user can go on. */
export const saveOpenCase = (openCase: OpenCase): Promise<void> =>
  underOverlay((goOn) => save(openCase, goOn), message('msgCancellingRefresh'));
