/** Leaving a case without saving. */
import { failingWith } from '../../core/failures.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseSignatures } from '../../database/case/caseSignatures.ts';
import { dropSteps } from '../../database/case/deleteCases.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { Steps } from '../../database/steps.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { scansSettled } from '../usage/scanEntry.ts';
import { isNewCase, markCaseAsNotSaved, markCaseAsSaved, type OpenCase, surroundingsOf } from './openCase.ts';
import { readCase } from './openStoredCase.ts';
import { usageTimestamp } from './usageCopy.ts';

/**
 * Takes record, marks and usage back to what they were when the case was opened, or last stored on its page. Usage that
 * has come anew from the server since, or been sent, only loses what was entered here; without a copy it stays. In both
 * cases the case keeps its mark.
 */
export async function revertCase(openCase: OpenCase): Promise<void> {
  // One that is still on its way would come after the old usage, and stay without a mark.
  await scansSettled();
  const { userId, id, wasUnsaved, usageCopy, updateUsages, signersOfUnsaved = [] } = openCase;
  if (isNewCase(openCase)) {
    // First, or what is still to be written of it would come back.
    Object.assign(openCase, { id: 0, isConfirmed: true, wasUnsaved: false, record: openCase.original });
    await executeTransaction('customer', dropSteps(userId, id));
  } else {
    const hasCopy = usageCopy !== undefined && usageCopy === (await usageTimestamp(openCase));
    const isChanged = hasCopy && (await unchangedUsage.isOutdated(userId, id));
    const usage: Steps = isChanged
      ? [
          ...unchangedUsage.steps.restore(userId, id),
          ...signersOfUnsaved.flatMap((signer) => [
            ...caseSignatures.steps.removeSignature(userId, id, signer),
            ...unsentFields.steps.remove(userId, id, `${signer}Signature`),
          ]),
        ]
      : usageCopy !== undefined && !hasCopy && updateUsages
        ? await unchangedUsage.undo(userId, id)
        : [];
    // A unit that was deleted again by hand is no reason to take away what was signed meanwhile.
    const keepsSignatures = !isChanged && signersOfUnsaved.length > 0;
    const isUnsent = wasUnsaved || keepsSignatures || (updateUsages && !hasCopy);
    await failingWith([1078, 'msgErrorCaseNotSavedLocal'], () =>
      executeTransaction('customer', [
        ...usage,
        ...unchangedUsage.steps.removeByCaseId(userId, id),
        ...caseEntries.steps.remove(userId, id),
        ...caseHeaders.steps.updateNoSave(userId, id, id, isUnsent ? '*' : ''),
      ]),
    );
    openCase.wasUnsaved = isUnsent;
    // Another hospital or procedure may have brought its own.
    const stored = await readCase(id);
    if (stored) Object.assign(openCase, surroundingsOf(stored), { needsOrigin: stored.needsOrigin });
  }
  openCase.usageCopy = undefined;
  openCase.signersOfUnsaved = undefined;
  openCase.updateUsages = false;
  openCase.record = openCase.original;
  markCaseAsSaved(openCase);
  if (openCase.wasUnsaved) markCaseAsNotSaved(openCase);
}
