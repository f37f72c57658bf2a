/** The states of a case. The ids are those in `CASE_STATUS_CODE`. */
import { labelledCodes } from './labelledCodes.ts';

export const caseStatusCodes = labelledCodes('caseStatusCodes');
