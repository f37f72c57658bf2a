/** What else changes in a case when its people, its hospital or its procedure are chosen. */
import { selectDateTimeFormats } from '../../core/dates.ts';
import { isSameId } from '../../core/id.ts';
import type { Hospital } from '../../database/lists/hospitals.ts';
import type { ProcedureChoice } from '../lists/referenceLookUps.ts';
import { currencies } from '../pricing/currencies.ts';
import { branchSettings } from '../settings/appSettings.ts';
import { type CaseRecord, changeCase, type Named, noChoice, type OpenCase } from './openCase.ts';
import { getPhysicianPrefs } from './preferenceCards.ts';
import { clearProductSystem } from './productSystems.ts';

/** What the open case knows of its hospital and its procedure, beside their names. */
type Surroundings = Pick<
  OpenCase,
  'branch' | 'settings' | 'currency' | 'productSystemCategoryIds' | 'isMobileAvailabilityCheckAllowed'
>;

/**
 * Every other hospital, physician or procedure gets into the case here, and only here, so whatever is to follow from
 * one begins here. Ends when the physician's preference card is in the case.
 */
async function applyChoice(
  openCase: OpenCase,
  values: Partial<CaseRecord>,
  surroundings: Partial<Surroundings> = {},
): Promise<void> {
  // Without a procedure there is nothing to choose from.
  const categories = values.procedure === noChoice ? { productSystemCategoryIds: [] } : {};
  Object.assign(openCase, surroundings, categories);
  changeCase(openCase, values);
  await getPhysicianPrefs(openCase, values.procedure !== undefined);
}

/** Another branch has other people, procedures and settings. */
export async function chooseHospital(openCase: OpenCase, hospital: Hospital): Promise<void> {
  const { id, name, branchId, branchName, currencyCode } = hospital;
  const settings = await branchSettings(branchId);
  const { record, branch } = openCase;
  const isSameBranch = isSameId(branch.id, branchId);
  if (isSameBranch && isSameId(record.hospital.id, id)) return;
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
  if (!isSameId(openCase.record.physician.id, id)) await applyChoice(openCase, { physician: { id, name } });
}

/** The product systems and loose items were those for the other procedure. */
export async function chooseProcedure(openCase: OpenCase, procedure: ProcedureChoice): Promise<void> {
  const { id, name, productSystemCategoryIds, isMobileAvailabilityCheckAllowed } = procedure;
  const { record } = openCase;
  if (isSameId(record.procedure.id, id)) return;
  await applyChoice(
    openCase,
    { procedure: { id, name }, requestedItems: [], ...clearProductSystem(record) },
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
