/** Creates a preference card from a case, if the user wants one, after the server has accepted the case. */
import { STATUS_CODE } from '../../core/enums.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { format } from '../../core/text.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseInventoryItems, type RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { type PreferenceWish, preferenceWishes } from '../../database/case/preferenceWishes.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { physicians } from '../../database/lists/physicians.ts';
import { type PreferenceCard, physiciansPreference } from '../../database/lists/physiciansPreference.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { referenceDownloads } from '../../synchronization/lists/referenceDownloads.ts';
import { methods } from '../../synchronization/methods.ts';
import { type Named, noChoice, type OpenCase } from './openCase.ts';

/** Throws if another preference card already has the name of the new card. */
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

/** Throws if the physician comes from the public registry and the server has not assigned an id yet. */
export async function requireKnownPhysician({ userId, record }: OpenCase): Promise<void> {
  const { id } = record.physician;
  const rows = await physicians.selectCrossPId(userId, id);
  if (rows.some(({ nationalProviderId }) => nationalProviderId && nationalProviderId === String(id))) {
    throw new NumberedError(2055, message('msgErrorSaveCaseFirst'));
  }
}

/** Packs the product systems and items of a case in the form of a preference card. */
const packContents = (assignedProdSystems: string | null, items: readonly RequestedItem[] | null) => ({
  productSystemId: unpackRecords(assignedProdSystems)
    .map(([id, , categoryId, quantity]) => [id, quantity, categoryId].join('||'))
    .join('~~'),
  inventoryItems: (items ?? []).map(({ inventoryItemId, qty }) => `${inventoryItemId}||${qty}`).join('~~'),
});

async function storeCard(userId: Id, card: PreferenceCard): Promise<void> {
  if (await physiciansPreference.selectCountorUpdate(userId, card.physicianPreferenceId)) {
    await physiciansPreference.updatePreferenceName(userId, card);
  } else {
    await physiciansPreference.savePhysician(userId, card);
  }
}

/** Thrown if the server refuses the card. The app does not ask again, because the answer would be the same. */
export class RefusedCard extends Error {}

/** Returns the id of the card, or undefined if the server's answer contains no id. */
async function makeCard(session: Session, wish: PreferenceWish): Promise<string | undefined> {
  const { customer, userId, sessionId } = session;
  const { caseId, createPreference } = wish;
  const [stored, items] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    caseInventoryItems.getItems(userId, caseId),
  ]);
  requireOpen(customer);
  if (!stored) throw new Error(`Case ${caseId} is not on this device.`);
  const { physicianID, branchId } = stored;
  const [physicianId, procedureId] = [physicianID ?? '', stored.procTypeID ?? ''];
  const preferenceName = wish.newPreferenceName.trim();
  const hospitalId = createPreference === 'All' ? 0 : (stored.hospitalID ?? 0);
  const find = async () => (await physicians.selectPhysicianById(userId, physicianId))[0];
  let known = await find();
  if (wish.isSent || !known) {
    await referenceDownloads.physicians(customer, userId, sessionId);
    known = await find();
    const cards = await physiciansPreference.selectPreferenceName(
      physicianId,
      branchId,
      userId,
      hospitalId,
      procedureId,
    );
    const made = cards.find((card) => card.preferenceName === preferenceName);
    if (wish.isSent && made) return String(made.physicianPreferenceId);
  }
  if (!known) throw new RefusedCard(`No physician of the list has the id ${physicianId}.`);
  const { productSystemId, inventoryItems } = packContents(stored.assignedProdSystems, items);
  await preferenceWishes.setSent(userId, caseId);
  const { status, data } = await methods.postPhysicianPrefV2({
    customer,
    sessionID: sessionId,
    physicianId,
    procedureId,
    hospitalId,
    note: '',
    productSystemIds: productSystemId,
    selectedBranchId: branchId,
    preferenceName,
    inventoryItems,
    caseId,
  });
  if (status === STATUS_CODE.ERROR) {
    const text = 'The server has not accepted the card.';
    throw data === undefined ? new Error(text) : new RefusedCard(text);
  }
  if (status === STATUS_CODE.WARNING) return undefined;
  requireOpen(customer);
  await storeCard(userId, {
    fullName: known.fullName,
    id: physicianId,
    crossPhysicianId: known.crossPhysicianId,
    procedureId,
    hospitalId: hospitalId || '',
    note: '',
    productSystemId,
    inventoryItems,
    branchId: String(branchId),
    preferenceName,
    physicianPreferenceId: Number(data),
  }).catch(log);
  return String(data);
}

interface MadeCard {
  /** Empty if the server has not sent the id of the card. The next download then contains the card. */
  readonly preference: Named;
}

/**
 * First waits for `people`, a running download of the physicians and their cards. This download contains the id of a
 * new physician, which the new card needs. If the download ended after the new card was created, its older list of
 * cards would replace the new card.
 */
export async function createPreferenceCard(
  session: Session,
  caseId: number,
  people: Promise<unknown>,
): Promise<MadeCard | undefined> {
  const { customer, userId } = session;
  const wish = await preferenceWishes.select(userId, caseId);
  if (!wish) return undefined;
  await people.catch(log);
  return failingWith([1010, 'msgErrorPhysPrefsFailure'], async () => {
    const cardId = await makeCard(session, wish).catch(async (error: unknown) => {
      requireOpen(customer);
      if (error instanceof RefusedCard) await preferenceWishes.remove(userId, caseId, wish.newPreferenceName);
      throw error;
    });
    requireOpen(customer);
    await executeTransaction('customer', [
      ...preferenceWishes.steps.remove(userId, caseId, wish.newPreferenceName),
      ...(cardId ? caseDetailFull.steps.updatePhysicianPreferenceId(userId, caseId, cardId) : []),
    ]);
    return { preference: cardId ? { id: cardId, name: wish.newPreferenceName.trim() } : noChoice };
  });
}
