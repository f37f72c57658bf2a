/** Fetches one case with its kits, for a user who opens a case that the device may not have, or not as it is now. */
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';

/** A case with unsent changes stays as it is on the device. */
export async function downloadCase(caseId: Id): Promise<void> {
  const { customer, userId, sessionId } = currentSession.select();
  const isUnsent = await failingWith([2095, 'msgErrorLoadingCases'], async () => {
    const mark = await caseHeaders.selectNoSaveUsage(userId, caseId);
    if (!mark) await caseDetailService(customer, userId, sessionId, undefined, caseId);
    return Boolean(mark);
  });
  if (isUnsent) return;
  await failingWith([1072, 'msgErrorLoadingCases'], () => KitItemsV2(customer, userId, sessionId, [caseId]));
}
