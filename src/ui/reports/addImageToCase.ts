/** Opens the photos of a case that a report lists. Downloads the case first, because the device may have deleted it. */
import { downloadCase } from '../../bl/case/downloadCase.ts';
import { currentCase } from '../../bl/case/openCase.ts';
import { readCase } from '../../bl/case/openStoredCase.ts';
import { casePurge } from '../../bl/sync/casePurge.ts';
import { underOverlay } from '../../core/background.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { openCasePhotos } from '../case/casePhotos.ts';

export const addImageToCase = (caseId: Id): Promise<void> =>
  underOverlay(async () => {
    const isStillHere = pageFramework.thisVisit();
    casePurge.expectCasesOfCalendar();
    await downloadCase(caseId);
    if (!isStillHere()) return;
    const openCase = await failingWith([1021, 'msgProblemInLoadingCaseData'], async () => {
      // Do not call `openStoredCase`, because it also copies the usage, which is only needed to undo changes.
      const stored = await readCase(caseId);
      if (!stored) throw new Error(`Case ${caseId} is not on this device.`);
      currentCase.set(stored);
      return stored;
    });
    await openCasePhotos(openCase);
  });
