/** Why a case was cancelled. Reasons that the server no longer lists stay, since older cases may name them. */
import { labelledCodes } from './labelledCodes.ts';

export const caseCancelCodes = labelledCodes('caseCancelCodes');
