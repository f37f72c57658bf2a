/** Opens a case on its page: a tap in the case list or the week calendar. */
import { downloadCase } from '../../bl/case/downloadCase.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { openStoredCase } from '../../bl/case/openStoredCase.ts';
import { underOverlay } from '../../core/background.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { pageFramework } from '../../core/pageFramework.ts';

/** From what the device has of it. */
export async function showStoredCase(caseId: Id, from: OpenCase['openedFrom']): Promise<void> {
  const openCase = await failingWith([1021, 'msgProblemInLoadingCaseData'], async () => {
    const stored = await openStoredCase(caseId);
    if (!stored) throw new Error(`Case ${caseId} is not on this device.`);
    return stored;
  });
  openCase.openedFrom = from;
  pageFramework.goToLeft('#caseDetailList');
}

interface Tapped {
  readonly caseId: Id;
  readonly from: OpenCase['openedFrom'];
}

/** The calendar shows the server's cases, so there the case is fetched first. */
export const openCaseDetail = ({ caseId, from }: Tapped): Promise<void> =>
  underOverlay(async () => {
    const isStillHere = pageFramework.thisVisit();
    const storedId = from === 'calendar' ? await downloadCase(caseId) : caseId;
    if (!isStillHere()) return;
    // A new case that was posted before lies behind the list.
    pageFramework.forget('caseDetailList');
    await showStoredCase(storedId, from);
  });
