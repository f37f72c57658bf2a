/** The reasons for cancelling a case. Reasons that the server no longer sends are kept for older cases. */
import { labelledCodes } from './labelledCodes.ts';

export const caseCancelCodes = labelledCodes('caseCancelCodes');
