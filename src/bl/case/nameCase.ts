import { label } from '../../core/labels.ts';

/** Returns the name of a case for messages that the user may read while another case, or none, is open. */
export const nameCase = (caseId: number): string =>
  caseId === 0 ? label('lbl_new_case') : `${label('lbl_case_number')}${caseId}`;
