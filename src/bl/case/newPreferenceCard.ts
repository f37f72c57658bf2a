/**
 * Makes a preference card of a case, when its user has asked for one. That happens on line only, and once the server has
 * the case.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { failureError } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { format } from '../../core/text.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { physicians } from '../../database/lists/physicians.ts';
import { type PreferenceCard, physiciansPreference } from '../../database/lists/physiciansPreference.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { methods } from '../../synchronization/methods.ts';
import { correctRecord, type OpenCase } from './openCase.ts';

/** Nobody can tell two cards of one name apart. */
export async function validatePreferenceName({ userId, id, record, branch }: OpenCase): Promise<void> {
  const { createPreference, newPreferenceName, hospital, physician, procedure } = record;
  if (createPreference === 'No') return;
  const cards = await physiciansPreference.selectPreferenceName(
    physician.id,
    branch.id,
    userId,
    createPreference === 'Single' ? hospital.id : 0,
    procedure.id,
  );
  const name = newPreferenceName.trim();
  if (!cards.some(({ preferenceName }) => preferenceName === name)) return;
  const refusal = format('PreferenceName: {0} is already exist', name);
  throw new NumberedError(1033, `${label('lbl_case_number')}${id}\n${refusal}\n`);
}

/** One who was taken from the registry just now must be in the list by the server's id first. */
export async function requireKnownPhysician({ userId, record }: OpenCase): Promise<void> {
  const { id } = record.physician;
  const rows = await physicians.selectCrossPId(userId, id);
  if (rows.some(({ nationalProviderId }) => nationalProviderId && nationalProviderId === String(id))) {
    throw new NumberedError(2055, message('msgErrorSaveCaseFirst'));
  }
}

/** What the case asks for, as cards hold it. */
const packContents = ({ assignedProdSystems, original }: OpenCase) => ({
  productSystemId: unpackRecords(assignedProdSystems)
    .map(([id, , categoryId, quantity]) => [id, quantity, categoryId].join('||'))
    .join('~~'),
  inventoryItems: original.requestedItems
    .map(({ inventoryItemId, qty }) => `${inventoryItemId}||${qty}`)
    .join('~~'),
});

async function storeCard({ userId, id }: OpenCase, card: PreferenceCard): Promise<void> {
  const cardId = card.physicianPreferenceId;
  await caseDetailFull.updatePhysicianPreferenceId(userId, id, cardId);
  if (await physiciansPreference.selectCountorUpdate(userId, cardId)) {
    await physiciansPreference.updatePreferenceName(userId, card);
  } else {
    await physiciansPreference.savePhysician(userId, card);
  }
}

async function postCard(openCase: OpenCase): Promise<void> {
  const { userId, id, branch, original } = openCase;
  const { physician, procedure, hospital, createPreference } = original;
  const { customer, sessionId } = currentSession.select();
  const [known] = await physicians.selectPhysicianById(userId, physician.id);
  if (!known) throw new Error(`No physician of the list has the id ${physician.id}.`);
  const name = original.newPreferenceName.trim();
  const { productSystemId, inventoryItems } = packContents(openCase);
  const hospitalId = createPreference === 'All' ? 0 : hospital.id;
  const { status, data } = await methods.postPhysicianPrefV2({
    customer,
    sessionID: sessionId,
    physicianId: physician.id,
    procedureId: procedure.id,
    hospitalId,
    note: '',
    productSystemIds: productSystemId,
    selectedBranchId: branch.id,
    preferenceName: name,
    inventoryItems,
    caseId: id,
  });
  if (status === STATUS_CODE.ERROR) throw new Error('The server has not accepted the card.');
  correctRecord(openCase, (record) => ({ ...record, createPreference: 'No', newPreferenceName: '' }));
  // The next download brings the card.
  if (status === STATUS_CODE.WARNING) return;
  const cardId = String(data);
  correctRecord(openCase, (record) => ({ ...record, preference: { id: cardId, name } }));
  await storeCard(openCase, {
    fullName: known.fullName,
    id: physician.id,
    crossPhysicianId: known.crossPhysicianId,
    procedureId: procedure.id,
    hospitalId: hospitalId || '',
    note: '',
    productSystemId,
    inventoryItems,
    branchId: String(branch.id),
    preferenceName: name,
    physicianPreferenceId: Number(cardId),
  }).catch(log);
}

/**
 * Gives what the user is to read when there is no card: that the case itself is saved. The card waits for the people
 * that are being downloaded: a new physician comes with them, and a list on its way would lack the card.
 */
export async function createPreferenceCard(
  openCase: OpenCase,
  people: Promise<void>,
): Promise<NumberedError | undefined> {
  if (openCase.original.createPreference === 'No') return undefined;
  await people.catch(log);
  try {
    await postCard(openCase);
    return undefined;
  } catch (cause) {
    return failureError([1010, 'msgErrorPhysPrefsFailure'], cause);
  }
}
