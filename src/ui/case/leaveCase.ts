/** Closes a case and returns to the page on which it was opened. */
import { askOnLeaving } from '../../bl/case/deletedCases.ts';
import { isCaseLocked } from '../../bl/case/lockedFields.ts';
import { currentCase, hasUnsavedEntries, type OpenCase } from '../../bl/case/openCase.ts';
import { revertCase } from '../../bl/case/revertCase.ts';
import { app } from '../../bl/settings/app.ts';
import { selectDateTimeFormats } from '../../core/dates.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { interruptedUsage } from '../../database/usage/interruptedUsage.ts';
import { nameUnit } from '../../synchronization/usage/nameUnits.ts';

export function closeCase(to: OpenCase['openedFrom']): void {
  // Use the date format of the user's branch again, because the branch of the case may have another format.
  selectDateTimeFormats(app.customerSettings.isoDateTimeFormat);
  pageFramework.goToRight(to === 'calendar' ? '#caseCalendar' : '#caseView');
  const openCase = currentCase.get();
  currentCase.close();
  if (openCase) void tryCatch(() => askOnLeaving(openCase));
}

/**
 * Lists changes to used units that the sign-in has saved after an interruption. Leaving the case does not undo these
 * changes.
 */
async function tellInterrupted(openCase: OpenCase): Promise<string> {
  if (isCaseLocked(openCase)) return '';
  const { userId, id } = openCase;
  const units = await interruptedUsage.select(userId, id);
  const names = units.map((unit) =>
    unit.change === 'recorded' ? nameUnit(unit) : `${nameUnit(unit)}: ${label(`lbl_${unit.change}`)}`,
  );
  return names.length > 0 ? message('msgSavedByInterruption', names.join('\n')) : '';
}

/**
 * Asks the user whether to discard the unsaved changes, and discards them. Changes that were saved before are still
 * sent. Returns false if the user stays in the case.
 */
export async function giveUpChanges(openCase: OpenCase): Promise<boolean> {
  const isAnyUnsaved = hasUnsavedEntries(openCase);
  const interrupted = await tellInterrupted(openCase);
  const texts = [isAnyUnsaved ? message('msgErrorPriceUpdateNotSaved') : '', interrupted].filter(Boolean);
  if (texts.length > 0 && !(await confirmDestruction(2087, texts.join('\n\n')))) return false;
  if (isAnyUnsaved) await revertCase(openCase);
  // The user has read the message. Do not show it again.
  if (interrupted) await interruptedUsage.removeByCaseId(openCase.userId, openCase.id);
  return true;
}

export async function leaveCase(openCase: OpenCase): Promise<void> {
  if (await giveUpChanges(openCase)) closeCase(openCase.openedFrom);
}
