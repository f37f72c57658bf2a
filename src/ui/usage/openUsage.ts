/** Opens the usage from the page of a case. */
import type { OpenCase } from '../../bl/case/openCase.ts';
import { requireUsageAnswers } from '../../bl/case/requiredFields.ts';
import { resetUsageChoices } from '../../bl/usage/usageChoices.ts';
import { pageFramework } from '../../core/pageFramework.ts';

export function openUsage(openCase: OpenCase): void {
  requireUsageAnswers(openCase);
  resetUsageChoices(openCase);
  pageFramework.goToLeft('#caseDetailList_usage');
}
