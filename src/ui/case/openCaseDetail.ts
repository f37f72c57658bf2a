/** Opens the case that the user taps in the case list or in the calendar. */
import { downloadCase } from '../../bl/case/downloadCase.ts';
import type { OpenCase } from '../../bl/case/openCase.ts';
import { openStoredCase } from '../../bl/case/openStoredCase.ts';
import { underOverlay } from '../../core/background.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { pageFramework } from '../../core/pageFramework.ts';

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

/** A case of the calendar is downloaded first, because the device may not have it. */
export const openCaseDetail = ({ caseId, from }: Tapped): Promise<void> =>
  underOverlay(async () => {
    const isStillHere = pageFramework.thisVisit();
    const storedId = from === 'calendar' ? await downloadCase(caseId) : caseId;
    if (!isStillHere()) return;
    // Forget the page of the former case, so that the case page is not scrolled down when it opens.
    pageFramework.forget('caseDetailList');
    await showStoredCase(storedId, from);
  });
