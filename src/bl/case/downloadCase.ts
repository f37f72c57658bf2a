/** Fetches one case with its kits, for a user who opens a case that the device may not have, or not as it is now. */
import { failingWith } from '../../core/failures.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';

/**
 * A case with unsent changes stays as it is on the device. Resolves with the number under which the case is here, which
 * is its own while nobody has told the device that the server has it.
 */
export async function downloadCase(caseId: Id): Promise<Id> {
  const { customer, userId, sessionId } = currentSession.select();
  const storedId = await failingWith([2095, 'msgErrorLoadingCases'], async () => {
    if (await caseHeaders.selectNoSaveUsage(userId, caseId)) return undefined;
    return (await caseDetailService(customer, userId, sessionId, undefined, caseId))[0];
  });
  if (!isSameId(storedId, caseId)) return storedId ?? caseId;
  await failingWith([1072, 'msgErrorLoadingCases'], () => KitItemsV2(customer, userId, sessionId, [caseId]));
  return caseId;
}
