/** Undoes the unsaved changes when the user leaves a case without saving. */
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { dropSteps } from '../../database/case/deleteCases.ts';
import { executeTransaction } from '../../database/commands.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { onScreen } from '../onScreen.ts';
import { scansSettled } from '../usage/scanEntry.ts';
import { relink } from '../usage/usage.ts';
import { dropSignature } from './caseSignatures.ts';
import { nameCase } from './nameCase.ts';
import { isNewCase, markCaseAsNotSaved, markCaseAsSaved, type OpenCase, surroundingsOf } from './openCase.ts';
import { readCase } from './openStoredCase.ts';

/** If there is no copy of the usage, the changed usage is kept and sent. */
export async function revertCase(openCase: OpenCase): Promise<void> {
  // Wait for running scans. Otherwise their units would be added to the restored usage, but never be sent.
  await scansSettled();
  const { userId, id, hasUsageCopy, signedUnsaved } = openCase;
  if (isNewCase(openCase)) {
    // Reset the object before the deletion. Otherwise entries that still wait to be written would be stored afterwards.
    Object.assign(openCase, { id: 0, isConfirmed: true, wasUnsaved: false, record: openCase.original });
    await executeTransaction('customer', dropSteps(userId, id));
  } else {
    if (!hasUsageCopy) openCase.wasUnsaved ||= openCase.updateUsages;
    await failingWith([1078, 'msgErrorCaseNotSavedLocal'], () =>
      executeTransaction('customer', [
        ...(hasUsageCopy ? unchangedUsage.steps.restore(userId, id) : []),
        ...[...signedUnsaved.keys()].flatMap((signer) => dropSignature(openCase, signer)),
        ...caseEntries.steps.remove(userId, id),
        ...caseHeaders.steps.updateNoSave(userId, id, id, openCase.wasUnsaved ? '*' : ''),
      ]),
    );
    const lost = [...signedUnsaved.values()].map((name) => message('msgSignatureDeleted', name));
    if (lost.length > 0) {
      void onScreen.notice.raise(new NumberedError(undefined, `${nameCase(id)}: ${lost.join('\n')}`));
    }
    await relink(openCase);
    // Restore what depends on the hospital and the procedure, because the user may have changed both.
    const stored = await readCase(id);
    if (stored) Object.assign(openCase, surroundingsOf(stored), { needsOrigin: stored.needsOrigin });
  }
  openCase.hasUsageCopy = false;
  openCase.updateUsages = false;
  openCase.record = openCase.original;
  signedUnsaved.clear();
  markCaseAsSaved(openCase);
  if (openCase.wasUnsaved) markCaseAsNotSaved(openCase);
}
