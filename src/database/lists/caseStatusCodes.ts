/** How far a case has got. The ids are those of `CASE_STATUS_CODE`. */
import { labelledCodes } from './labelledCodes.ts';

export const caseStatusCodes = labelledCodes('caseStatusCodes');
