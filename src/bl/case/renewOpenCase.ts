/** Downloads the open case again, while the user stays in the case. */
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';
import { currentCase, type OpenCase } from './openCase.ts';
import { openStoredCase } from './openStoredCase.ts';

/** True if the case has changed on the server, or if it could not be downloaded after an upload. */
export async function isOutdated({ userId, id }: Pick<OpenCase, 'userId' | 'id'>): Promise<boolean> {
  const [header] = await caseHeaders.select(userId, id);
  return header?.updateDetail === 1;
}

/** Replaces the open case with a new object, unless the case has unsent changes. */
export async function renewOpenCase(openCase: OpenCase): Promise<void> {
  const { id, openedFrom } = openCase;
  const { customer, userId, sessionId } = currentSession.select();
  await failingWith([2095, 'msgErrorLoadingCases'], () =>
    caseDetailService(customer, userId, sessionId, undefined, id),
  );
  // The page does not need the contents of the kits, so do not wait for them.
  KitItemsV2(customer, userId, sessionId, [id]).catch(log);
  // During the download, the user may have entered something or opened another case.
  if (openCase.isUnsaved || currentCase.get() !== openCase) return;
  const renewed = await openStoredCase(id);
  if (renewed) renewed.openedFrom = openedFrom;
}
