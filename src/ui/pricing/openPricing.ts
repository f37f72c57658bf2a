/** The way from the page of a case to its prices. */
import { downloadCase } from '../../bl/case/downloadCase.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { isOnline } from '../../bl/connectivity.ts';
import { underOverlay } from '../../core/background.ts';
import { log } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { showStoredCase } from '../case/openCaseDetail.ts';

/** Units that a colleague has added, or that lack their prices since a download failed, come first. */
async function bringUpToDate({ userId, id, isUnsaved, openedFrom }: OpenCase): Promise<void> {
  if (isUnsaved || !isOnline()) return;
  const [header] = await caseHeaders.select(userId, id);
  if (header?.updateDetail !== 1) return;
  const isStillHere = pageFramework.thisVisit();
  await downloadCase(id);
  if (isStillHere()) await showStoredCase(id, openedFrom);
}

export const openPricing = (openCase: OpenCase): Promise<void> =>
  underOverlay(async () => {
    const isStillHere = pageFramework.thisVisit();
    // The page itself says when units are missing.
    await bringUpToDate(openCase).catch(log);
    if (isStillHere()) pageFramework.goToLeft('#caseDetailList_pricing');
  });
