import { expect, test } from 'vitest';
import { caseMark, markCaseAsNotSaved, markCaseAsSaved } from '../../src/bl/case/caseMarks.ts';
import { shared } from '../../src/core/sharedState.ts';

test('usage marks its pages; saving clears every title but only the "*" of the saved group', () => {
  markCaseAsNotSaved('usages');
  markCaseAsNotSaved(['patientInfo']);
  expect(shared.noSaveG).toBe(true);
  expect(caseMark('caseDetailList_usage')).toEqual({ redTitle: true, star: true });
  expect(caseMark('caseDetailList_usage_catalog')).toEqual({ redTitle: true, star: false });

  markCaseAsSaved('patientInfo');
  expect(shared.noSaveG).toBe(false);
  expect(caseMark('caseDetailList_patientInformation')).toEqual({ redTitle: false, star: false });
  expect(caseMark('caseDetailList_usage')).toEqual({ redTitle: false, star: true });
});
