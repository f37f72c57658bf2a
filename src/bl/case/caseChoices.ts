/** What else changes in a case when its people, its hospital or its procedure are chosen. */
import { selectDateTimeFormats } from '../../core/dates.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import type { Hospital } from '../../database/lists/hospitals.ts';
import type { ProcedureChoice } from '../lists/referenceLookUps.ts';
import { onScreen } from '../onScreen.ts';
import { currencies } from '../pricing/currencies.ts';
import { branchSettings } from '../settings/appSettings.ts';
import {
  type CaseRecord,
  changeCase,
  currentCase,
  isNewCase,
  type Named,
  type Needs,
  noChoice,
  type OpenCase,
  type Surroundings,
} from './openCase.ts';
import { cardNeeds, getPhysicianPrefs } from './preferenceCards.ts';
import { clearProductSystem, withProductSystems } from './productSystems.ts';

/** What the user has chosen himself, and the case can no longer ask for. A card takes its own along without a word. */
async function tellLost(openCase: OpenCase, before: CaseRecord, ofCard: Promise<Needs>): Promise<void> {
  const { productSystems, shippingInstructions: shipping } = openCase.record;
  const kept = [...productSystems, ...(await ofCard).productSystems];
  const isLost = (field: 'shipToAddressId' | 'shippingMethodId') =>
    Number(before.shippingInstructions?.[field]) && !Number(shipping?.[field]);
  const isUncovered = Number(before.coverageRep.id) > 0 && openCase.record.coverageRep === noChoice;
  const lost = [
    ...before.productSystems
      .filter(({ id }) => !kept.some((system) => isSameId(system.id, id)))
      .map(({ name }) => name),
    ...(isUncovered ? [before.coverageRep.name] : []),
    ...(isLost('shipToAddressId') ? [label('lbl_local_shipTo')] : []),
    ...(isLost('shippingMethodId') ? [label('lbl_local_shipVia')] : []),
  ];
  if (lost.length === 0 || currentCase.get() !== openCase) return;
  const text = message('msgNotOfferedForChoice', lost.join('\n'));
  void onScreen.question.raise({ text, buttons: [label('lbl_OK')] }, () => undefined);
}

/**
 * Every hospital, physician or procedure gets into the case here, and only here, so whatever is to follow from one begins
 * here. Ends when the physician's preference card is in the case.
 */
async function applyChoice(
  openCase: OpenCase,
  values: Partial<CaseRecord>,
  surroundings: Partial<Surroundings> = {},
): Promise<void> {
  // Without a procedure there is nothing to choose from.
  const categories = values.procedure === noChoice ? { productSystemCategoryIds: [] } : {};
  const { record: before } = openCase;
  const ofCard = cardNeeds(openCase);
  Object.assign(openCase, surroundings, categories);
  changeCase(openCase, values);
  await getPhysicianPrefs(openCase, values);
  await tellLost(openCase, before, ofCard);
}

/** The same choice again changes nothing in a stored case. In a new one it brings the card, as any other does. */
const isNoChoice = (openCase: OpenCase, chosen: Named, id: Id) =>
  isSameId(chosen.id, id) && !isNewCase(openCase);

/** Another branch has other people, procedures and settings. */
export async function chooseHospital(openCase: OpenCase, hospital: Hospital): Promise<void> {
  const { id, name, branchId, branchName, currencyCode } = hospital;
  const settings = await branchSettings(branchId);
  const { record, branch } = openCase;
  const isSameBranch = isSameId(branch.id, branchId);
  if (isSameBranch && isNoChoice(openCase, record.hospital, id)) return;
  const ofOtherBranch: Partial<CaseRecord> = {
    physician: noChoice,
    procedure: noChoice,
    coverageRep: noChoice,
    preference: noChoice,
    ...clearProductSystem(record),
  };
  selectDateTimeFormats(settings.isoDateTimeFormat);
  await applyChoice(
    openCase,
    { hospital: { id, name }, ...(isSameBranch ? {} : ofOtherBranch) },
    { branch: { id: branchId, name: branchName }, settings, currency: currencies.get(currencyCode ?? '') },
  );
}

export async function choosePhysician(openCase: OpenCase, { id, name }: Named): Promise<void> {
  if (isNoChoice(openCase, openCase.record.physician, id)) return;
  await applyChoice(openCase, { physician: { id, name } });
}

/** Product systems of which the other procedure has no category go. */
export async function chooseProcedure(openCase: OpenCase, procedure: ProcedureChoice): Promise<void> {
  const { id, name, productSystemCategoryIds, isMobileAvailabilityCheckAllowed } = procedure;
  const { record } = openCase;
  if (isNoChoice(openCase, record.procedure, id)) return;
  const systems = record.productSystems.filter(({ categoryId }) =>
    productSystemCategoryIds.includes(Number(categoryId)),
  );
  await applyChoice(
    openCase,
    { procedure: { id, name }, ...withProductSystems(record, systems) },
    { productSystemCategoryIds, isMobileAvailabilityCheckAllowed },
  );
}

/** Each representative has hospitals, physicians and procedures of his own, and people who cover for him. */
export async function chooseSalesRep(openCase: OpenCase, { id, name }: Named): Promise<void> {
  const { record } = openCase;
  if (isSameId(record.salesRep.id, id)) return;
  await applyChoice(openCase, {
    salesRep: { id, name },
    coverageRep: noChoice,
    hospital: noChoice,
    physician: noChoice,
    procedure: noChoice,
    ...clearProductSystem(record),
  });
}

export function chooseCoverageRep(openCase: OpenCase, { id, name }: Named): void {
  if (!isSameId(openCase.record.coverageRep.id, id)) changeCase(openCase, { coverageRep: { id, name } });
}
