/** Takes a physician from the public registry into the open case. */
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { physicians } from '../../database/lists/physicians.ts';
import type { RegisteredPhysician } from '../../synchronization/lists/physicianRegistry.ts';
import { choosePhysician } from './caseChoices.ts';
import { type OpenCase, sameChoices } from './openCase.ts';

/**
 * One whom the server does not know yet goes by the registry's number, on this device and in the case, until the case
 * is sent. Rejects, with the physician chosen, when he was in the list all along.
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
  // The case can do without: the upload takes name and number from itself.
  await physicians.save(userId, fullName, number, branch.id).catch(log);
}
