/** Sets the people, the hospital and the procedure of a case, and adjusts everything that depends on them. */
import { selectDateTimeFormats } from '../../core/dates.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { addresses } from '../../database/lists/addresses.ts';
import type { Hospital } from '../../database/lists/hospitals.ts';
import { nameShipment } from '../../synchronization/case/fittingShipment.ts';
import type { ProcedureChoice } from '../lists/referenceLookUps.ts';
import { currencies } from '../pricing/currencies.ts';
import { branchSettings } from '../settings/appSettings.ts';
import {
  type CaseRecord,
  changeCase,
  isNewCase,
  type Named,
  noChoice,
  type OpenCase,
  type Surroundings,
} from './openCase.ts';
import { followCard, lostNeeds, needsOf, tellOfNeeds } from './preferenceCards.ts';
import { clearProductSystem } from './productSystems.ts';

const shipments = ['shippingInstructions', 'loanerBankRequest'] as const;

/**
 * Returns the user's entries that a choice has removed, for example "Knee system ×2". Systems and items are only
 * included if the user has chosen them by hand (`hasOwnNeeds`).
 */
async function findLost(
  { userId, record }: OpenCase,
  before: CaseRecord,
  hasOwnNeeds: boolean,
): Promise<readonly string[]> {
  const lostOf = (field: 'shipToAddressId' | 'shippingMethodId') =>
    [
      ...new Set(
        shipments.filter((one) => !Number(record[one]?.[field])).map((one) => Number(before[one]?.[field])),
      ),
    ].filter(Boolean);
  const places = await Promise.all(
    lostOf('shipToAddressId').map((id) => nameShipment(userId, { shipToAddressId: id })),
  );
  const isUncovered = Number(before.coverageRep.id) > 0 && record.coverageRep === noChoice;
  return [
    ...(hasOwnNeeds ? lostNeeds(before, record) : []),
    ...(isUncovered ? [before.coverageRep.name] : []),
    ...places.flat(),
    ...(lostOf('shippingMethodId').length > 0 ? [label('lbl_local_shipVia')] : []),
  ];
}

const people = ['physician', 'procedure'] as const;
const isChosen = (one: Named | undefined) => Number(one?.id) > 0;

/**
 * Stores a choice, applies the matching preference card, and shows the user what was removed. Every choice of a
 * hospital, physician or procedure must use this function.
 */
async function applyChoice(
  openCase: OpenCase,
  values: Partial<CaseRecord>,
  surroundings: Partial<Surroundings> = {},
): Promise<void> {
  // If the procedure is cleared, the case offers no product systems.
  const categories = values.procedure === noChoice ? { productSystemCategoryIds: [] } : {};
  const { record: before, needsOrigin } = openCase;
  const former = people.filter((one) => isChosen(before[one]) || needsOrigin.former.includes(one));
  const isAnew = isNewCase(openCase)
    ? former.some((one) => isChosen(values[one]))
    : isChosen(values.procedure);
  Object.assign(openCase, surroundings, categories, { needsOrigin: { ...needsOrigin, former } });
  changeCase(openCase, values);
  const texts = await followCard(openCase, isAnew);
  const lost = await findLost(openCase, before, needsOrigin.isByHand);
  tellOfNeeds(openCase, lost, texts);
}

/**
 * Called if the user chooses the value that the case already has. Applies the preference card to a new case without
 * systems and items, unless the user has removed them by hand.
 */
async function chooseAgain(openCase: OpenCase): Promise<void> {
  const isUntouched = !openCase.needsOrigin.isByHand && needsOf(openCase.record).length === 0;
  if (isNewCase(openCase) && isUntouched) await applyChoice(openCase, {});
}

/**
 * Clears the shipping addresses that belong only to the old hospital, except in a request that the loaner bank already
 * has.
 */
async function leaveAddresses(openCase: OpenCase, hospitalId: Id): Promise<Partial<CaseRecord>> {
  const { userId, record } = openCase;
  const isLeft = await Promise.all(
    shipments.map((one) =>
      addresses.isLeft(userId, record[one]?.shipToAddressId, record.hospital.id, hospitalId),
    ),
  );
  const left = shipments.filter(
    (one, place) => isLeft[place] && (one === 'shippingInstructions' || !record[one]?.id),
  );
  return Object.fromEntries(left.map((one) => [one, { ...openCase.record[one], shipToAddressId: '' }]));
}

/** Clears the values that depend on the branch and the representative. */
const withoutPeople = (record: CaseRecord): Partial<CaseRecord> => ({
  physician: noChoice,
  procedure: noChoice,
  coverageRep: noChoice,
  ...clearProductSystem(record),
});

/**
 * If the hospital belongs to another branch, also changes the settings, and clears the people, the procedure and the
 * product systems.
 */
export async function chooseHospital(openCase: OpenCase, hospital: Hospital): Promise<void> {
  const { id, name, branchId, branchName, currencyCode } = hospital;
  const settings = await branchSettings(branchId);
  const isSameBranch = isSameId(openCase.branch.id, branchId);
  if (isSameBranch && isSameId(openCase.record.hospital.id, id)) return chooseAgain(openCase);
  const left = isSameBranch ? await leaveAddresses(openCase, id) : withoutPeople(openCase.record);
  selectDateTimeFormats(settings.isoDateTimeFormat);
  await applyChoice(
    openCase,
    { hospital: { id, name }, ...left },
    { branch: { id: branchId, name: branchName }, settings, currency: currencies.get(currencyCode ?? '') },
  );
}

export async function choosePhysician(openCase: OpenCase, { id, name }: Named): Promise<void> {
  if (isSameId(openCase.record.physician.id, id)) return chooseAgain(openCase);
  await applyChoice(openCase, { physician: { id, name } });
}

export async function chooseProcedure(openCase: OpenCase, procedure: ProcedureChoice): Promise<void> {
  const { id, name, productSystemCategoryIds, isMobileAvailabilityCheckAllowed } = procedure;
  if (isSameId(openCase.record.procedure.id, id)) return chooseAgain(openCase);
  await applyChoice(
    openCase,
    { procedure: { id, name } },
    { productSystemCategoryIds, isMobileAvailabilityCheckAllowed },
  );
}

/**
 * Also clears the hospital, the people, the procedure and the product systems, because their lists depend on the
 * representative.
 */
export async function chooseSalesRep(openCase: OpenCase, { id, name }: Named): Promise<void> {
  const { record } = openCase;
  if (isSameId(record.salesRep.id, id)) return;
  await applyChoice(openCase, {
    salesRep: { id, name },
    hospital: noChoice,
    ...withoutPeople(record),
  });
}

export function chooseCoverageRep(openCase: OpenCase, { id, name }: Named): void {
  if (!isSameId(openCase.record.coverageRep.id, id)) changeCase(openCase, { coverageRep: { id, name } });
}
