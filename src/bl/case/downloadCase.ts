/** Downloads one case with its kits, for a user who opens a case that may be missing or outdated on the device. */
import { failingWith } from '../../core/failures.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';

/**
 * Downloads the case, unless it has unsent changes. Returns the id of the case on the device. This is a local id if the
 * case was created here, and the answer with the server's id was lost.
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
