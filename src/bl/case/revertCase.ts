/** Leaving a case without saving. */
import { failingWith } from '../../core/failures.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { dropSteps } from '../../database/case/deleteCases.ts';
import { signedFor, unsavedSignatures } from '../../database/case/unsavedSignatures.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { changeUsage } from '../../database/usage/changeUsage.ts';
import { removedUsage } from '../../database/usage/removedUsage.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { findUnsaved, takeBackSteps } from '../../database/usage/unsavedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import { scansSettled } from '../usage/scanEntry.ts';
import { relink } from '../usage/usage.ts';
import { findUnsent, tellOfLostSignatures } from './caseSignatures.ts';
import { isNewCase, markCaseAsNotSaved, markCaseAsSaved, type OpenCase, surroundingsOf } from './openCase.ts';
import { readCase } from './openStoredCase.ts';
import { usageTimestamp } from './usageCopy.ts';

/**
 * Takes record, marks and usage back to what they were when the case was opened, or last stored on its page. What somebody
 * else has made of the usage since stays, and then the case keeps its mark.
 */
export async function revertCase(openCase: OpenCase): Promise<void> {
  // One that is still on its way would come after the old usage, and stay without a mark.
  await scansSettled();
  const { userId, id, wasUnsaved, usageCopy, updateUsages } = openCase;
  if (isNewCase(openCase)) {
    // First, or what is still to be written of it would come back.
    Object.assign(openCase, { id: 0, isConfirmed: true, wasUnsaved: false, record: openCase.original });
    await executeTransaction('customer', dropSteps(userId, id));
  } else {
    const { customer } = currentSession.select();
    const signatures = await findUnsent(openCase);
    const isAsCopied = usageCopy !== undefined && usageCopy === (await usageTimestamp(openCase));
    let going: typeof signatures = [];
    let isUnsent = wasUnsaved || (updateUsages && !isAsCopied);
    await failingWith([1078, 'msgErrorCaseNotSavedLocal'], () =>
      changeUsage(customer, userId, id, (parts) => {
        const unsaved = usageCopy !== undefined && updateUsages ? findUnsaved(parts) : undefined;
        const addedIds = unsaved?.added.map((unit) => unit.id) ?? [];
        const saved = signedFor([
          ...parts.units.filter((unit) => !unsaved?.added.includes(unit)),
          ...(unsaved?.removed ?? []),
        ]);
        going = signatures.filter(({ units }) => unsaved && isAsCopied && units !== saved);
        isUnsent ||= signatures.length > going.length;
        return [
          ...(unsaved
            ? [
                ...takeBackSteps(unsaved),
                ...removedUsage.steps.add(addedIds),
                ...usage.steps.removeByIds(addedIds),
              ]
            : []),
          ...going.flatMap(({ signer }) => unsavedSignatures.steps.drop(userId, id, signer)),
          ...unchangedUsage.steps.removeByCaseId(userId, id),
          ...caseEntries.steps.remove(userId, id),
          ...caseHeaders.steps.updateNoSave(userId, id, id, isUnsent ? '*' : ''),
        ];
      }),
    );
    tellOfLostSignatures(openCase, going);
    await relink(openCase);
    openCase.wasUnsaved = isUnsent;
    // Another hospital or procedure may have brought its own.
    const stored = await readCase(id);
    if (stored) Object.assign(openCase, surroundingsOf(stored), { needsOrigin: stored.needsOrigin });
  }
  openCase.usageCopy = undefined;
  openCase.updateUsages = false;
  openCase.record = openCase.original;
  markCaseAsSaved(openCase);
  if (openCase.wasUnsaved) markCaseAsNotSaved(openCase);
}
