import { label } from '../../core/labels.ts';

/** For messages that may be read on the page of another case, or on none. */
export const nameCase = (caseId: number): string =>
  caseId === 0 ? label('lbl_new_case') : `${label('lbl_case_number')}${caseId}`;
