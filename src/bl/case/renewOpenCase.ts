/** Fetches the open case anew, for a user who stays in it. */
import { failingWith } from '../../core/failures.ts';
import { log } from '../../core/log.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../synchronization/case/kitItemsDownload.ts';
import { currentCase, type OpenCase } from './openCase.ts';
import { openStoredCase } from './openStoredCase.ts';

/** Something of it has changed on the server, or could not be had after an upload. */
export async function isOutdated({ userId, id }: Pick<OpenCase, 'userId' | 'id'>): Promise<boolean> {
  const [header] = await caseHeaders.select(userId, id);
  return header?.updateDetail === 1;
}

/** Another object is the open case then. One with unsent changes stays as it is. */
export async function renewOpenCase(openCase: OpenCase): Promise<void> {
  const { id, openedFrom } = openCase;
  const { customer, userId, sessionId } = currentSession.select();
  await failingWith([2095, 'msgErrorLoadingCases'], () =>
    caseDetailService(customer, userId, sessionId, undefined, id),
  );
  // Nobody waits for these.
  KitItemsV2(customer, userId, sessionId, [id]).catch(log);
  // He may have entered something meanwhile, or gone on to another case.
  if (openCase.isUnsaved || currentCase.get() !== openCase) return;
  const renewed = await openStoredCase(id);
  if (renewed) renewed.openedFrom = openedFrom;
}
