/** Enters a physician from the public registry into the open case. */
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { physicians } from '../../database/lists/physicians.ts';
import type { RegisteredPhysician } from '../../synchronization/lists/physicianRegistry.ts';
import { choosePhysician } from './caseChoices.ts';
import { type OpenCase, sameChoices } from './openCase.ts';

/**
 * Sets the physician of the case. If the user's list already contains the physician, chooses that entry, and throws an
 * error to inform the user. Otherwise the physician's id is the number from the registry, until the case is sent.
 */
export async function chooseRegistryPhysician(
  openCase: OpenCase,
  { number, fullName }: RegisteredPhysician,
): Promise<void> {
  const { userId, branch } = openCase;
  const isSame = sameChoices(openCase);
  const knownId = await physicians.selectNewPId(userId, number);
  if (!isSame()) return;
  await choosePhysician(openCase, { id: knownId ?? number, name: fullName });
  if (knownId) throw new NumberedError(2046, message('msgErrorInsertPhysiciansNPPES'));
  // Only log a failure, because the upload can take the physician's name and number from the case.
  await physicians.save(userId, fullName, number, branch.id).catch(log);
}
