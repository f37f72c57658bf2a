/** Photos and forms need the server's id of a case. Another device may use the same local id for a different case. */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import type { OpenCase } from './openCase.ts';

export const unsavedCaseError = () => new NumberedError(2066, message('msgErrorUnsaved'));

export const isServerCase = ({ id }: OpenCase): boolean => id >= upperBorderId;

export function requireServerCase(openCase: OpenCase): void {
  if (!isServerCase(openCase)) throw unsavedCaseError();
}
